// Locations of files and fonts, kept as one text: two are equal when their texts are.
#pragma once

#include "platform/plinth/PLString.h"

struct PLURL final : PLTyped<PLURL> {
  static constexpr PLType kType{"PLURL"};

  static TPLRef<PLURL> MakeWithString(const PLString* text);  // null when it cannot be a URL
  static TPLRef<PLURL> MakeWithPath(std::string_view path, bool isDirectory = false);
  // The URL with this fragment, already escaped, in place of its own; null takes that away.
  TPLRef<PLURL> withFragment(const PLString* fragment) const;

  const PLString* string() const { return fText; }
  bool isFile() const;
  // Unescaped, without a folder's last slash; "" when there is none, as in "file://host#name".
  std::string path() const;
  TPLRef<PLString> fragment() const;     // still escaped; null when there is none
  TPLRef<PLString> netLocation() const;  // between "//" and the path; null when empty
  std::string lastComponent() const;
  std::string extension() const;  // without its dot

  bool equal(const PLObject& other) const override;
  uint64_t hash() const override { return fText->hash(); }
  TPLRef<PLString> describe() const override { return fText; }

 private:
  explicit PLURL(TPLRef<PLString> text) : fText(std::move(text)) {}
  TPLRef<PLString> fText;
};
