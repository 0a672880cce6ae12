// Chooses the sample text of a font: letters of a language that it was designed for and covers.
#pragma once

#include <quillet/QLLanguage.h>

#include "core/locale/DerivedSamples.h"

// What the choice asks of a font. Arrays may be null.
class TSampleFont {
 public:
  virtual TPLRef<PLCharacterSet> CopyCharacterSet() const = 0;
  virtual TPLRef<PLArray> CopyDesignLanguages() const = 0;
  virtual TPLRef<PLArray> CopyLocales() const = 0;
  virtual TPLRef<PLArray> CopyShapingLanguages() const = 0;  // those that its OpenType tables have rules for
  virtual bool HasBraille() const = 0;                       // by its OS/2 table

 protected:
  ~TSampleFont() = default;
};

struct TSample {
  SampleLetters letters;
  TPLRef<PLString> language = PLShare(PLSTR(""));  // empty when the letters stand for none
};

class TSampleManagerImp {
 public:
  // The languages may be null: the user's.
  TSample Copy(SampleForm form, const TSampleFont& font, QLFontSampleString kind,
               const PLArray* languages) const;
  // From the texts written for languages; null stands for the user's first language.
  SampleLetters CopySampleLettersForLanguage(QLFontSampleString kind, const PLString* language) const;

 private:
  friend class TSampleManager;
  struct Request;

  TSampleManagerImp();
  TSample CopyPreferredSampleLetters(const Request& request, const PLArray* available,
                                     const PLArray* preferred) const;
  TSample CopyFirstDerivedSample(const Request& request, const PLArray* languages) const;
  SampleLetters CopyFirstCoveredSample(const Request& request) const;

  TPLRef<PLArray> fLanguages;  // the user's and the system's when the manager was made
};

// The one manager of the process.
class TSampleManager {
 public:
  TSampleManager();
  const TSampleManagerImp* operator->() const { return &fManager; }

  TPLRef<PLString> CopySampleString(const TSampleFont& font, QLFontSampleString kind,
                                    const PLArray* languages, TPLRef<PLString>* language) const;

 private:
  const TSampleManagerImp& fManager;
};
