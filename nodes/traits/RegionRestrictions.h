// TRegionRestrictionManager keeps the nodes of the applications that are offered only in some
// countries, and refreshes those that the user's move to another country shows or hides. Any thread
// may call.
#pragma once

#include <map>
#include <mutex>

#include "foundation/String.h"
#include "nodes/NodePtr.h"

class TRegionRestrictionManager {
 public:
  static TRegionRestrictionManager& Instance();

  static TString UserCountryCode() { return Instance().CurrentCountryCode(/*readAgain=*/false); }
  TString CurrentCountryCode(bool readAgain);  // empty when the locale names no country

  // The manager does not keep a node alive.
  static void RegisterForRegionRestrictions(TNode* node);
  static void UnRegisterForRegionRestrictions(TNode* node);

  // These two synchronise the nodes on the caller's thread.
  static void CurrentLocaleChanged();
  void UpdateVisibilityAfterLocaleChange(const TString& countryCode);

 private:
  TRegionRestrictionManager() = default;

  std::mutex fLock;
  TString fCountryCode;                                   // guarded by fLock
  std::map<const TNode*, TWeakNodePtr> fRestrictedNodes;  // guarded by fLock
};
