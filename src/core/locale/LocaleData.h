// Locale data: the exemplar characters and digits of languages, and whether a locale is China's.
#pragma once

#include <mutex>

#include "platform/plinth/PLArray.h"
#include "platform/plinth/PLCharacterSet.h"
#include "platform/plinth/PLDictionary.h"
#include "platform/plinth/PLString.h"

// Which languages can be written with a set of characters. Reached through TLocaleManager.
class TLocaleManagerImp {
 public:
  const PLArray* GetSupportedLanguages();                                       // as canonical identifiers
  TPLRef<PLCharacterSet> CopyExamplarSetForLanguage(const PLString* language);  // null when it is not known
  bool CharacterSetCoversLanguage(const PLCharacterSet* characters, const PLString* language);
  // The given languages and then those that the characters cover. Languages in the set were tried before
  // and are passed over; the set then holds all of them.
  TPLRef<PLArray> CopyLanguagesFromCharacterSet(const PLCharacterSet* characters, const PLArray* languages,
                                                PLMutableSet* tried);

 private:
  friend class TLocaleManager;

  const PLCharacterSet* GetExemplarSet(const PLString* canonicalLanguage);

  TPLRef<PLArray> fSupportedLanguages;
  PLMutableDictionary fExemplarSets;  // by canonical language; the null placeholder when a language has none
  std::mutex fLock;
};

// The one manager of the process, locked as long as this object lives: never make a second one meanwhile.
class TLocaleManager {
 public:
  TLocaleManager() : fManager(GetManager()), fGuard(fManager.fLock) {}
  TLocaleManagerImp* operator->() const { return &fManager; }

 private:
  static TLocaleManagerImp& GetManager();

  TLocaleManagerImp& fManager;
  std::lock_guard<std::mutex> fGuard;
};

bool DeviceActivatedInChina();
bool CurrentLocaleIsChina();
bool IsChinaDevice();  // either of them
bool IsGB18030ComplianceRequired();

TPLRef<PLString> CopyPreferredNumberingSystem();  // such as "arab"; null when it is not known
