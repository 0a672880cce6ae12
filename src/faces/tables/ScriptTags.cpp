/*
 * Maps a versioned script tag to the script's first one by its first three letters alone, so
 * 'dev2', 'dev3' and 'deva' all give 'deva'.
 */
#include "faces/tables/ScriptTags.h"

#include "platform/facereader/TableView.h"

namespace OTL {

uint32_t OldestScriptTag(uint32_t tag) {
  switch (tag & 0xFFFFFF00) {  // the letters that the later tags share
    case Tag("bng\0"):
      return Tag("beng");
    case Tag("dev\0"):
      return Tag("deva");
    case Tag("gjr\0"):
      return Tag("gujr");
    case Tag("gur\0"):
      return Tag("guru");
    case Tag("knd\0"):
      return Tag("knda");
    case Tag("mlm\0"):
      return Tag("mlym");
    case Tag("mym\0"):
      return Tag("mymr");
    case Tag("ory\0"):
      return Tag("orya");
    case Tag("tel\0"):
      return Tag("telu");
    case Tag("tml\0"):
      return Tag("taml");
    // 'gujr' comes here too, since it begins with 'guj' and not 'gjr'.
    default:
      return tag;
  }
}

}  // namespace OTL
