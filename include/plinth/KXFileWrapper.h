// A file in memory, as documents hold their attachments: its contents, and the name that it would like.
#pragma once

#include <plinth/PLBase.h>

using KXFileWrapperRef = const struct KXFileWrapper*;

extern "C" {
PL_EXPORT KXFileWrapperRef KXFileWrapperCreate(PLStringRef preferredFilename, PLDataRef contents);
PL_EXPORT PLStringRef KXFileWrapperGetPreferredFilename(KXFileWrapperRef file);
PL_EXPORT PLDataRef KXFileWrapperGetContents(KXFileWrapperRef file);
}
