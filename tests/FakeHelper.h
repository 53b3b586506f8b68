// A helper program for tests. It refuses everything: override what the test is about.
#pragma once

#include "fsinfo/Helper.h"

// Accepts connections and answers the other requests with kStatusNotSupported, leaving the output
// strings as they were given.
class FakeHelper : public IHelper {
 public:
  int32_t Connect() override { return kStatusOK; }
  // Goes through the virtual Connect, so a subclass that overrides Connect alone, to make it fail
  // for example, changes both ways of connecting.
  int32_t ConnectAsUser() override { return Connect(); }
  int32_t CreateFolder(const TString&, const TString&, TString&) override { return Refuse(); }
  int32_t CreateAlias(const TString&, const TString&, const TString&, TString&) override {
    return Refuse();
  }
  int32_t DeletePath(const TString&, bool, bool) override { return Refuse(); }
  int32_t RenamePath(const TString&, const TString&, bool, bool) override { return Refuse(); }
  int32_t SetLabel(QkURLRef, const TString&, int16_t) override { return Refuse(); }
  int32_t SetAppCategories(const TString&, QkArrayRef) override { return Refuse(); }
  int32_t CreateIconFile(const TString&, bool) override { return Refuse(); }
  int32_t RemoveIconFile(const TString&, const TString&) override { return Refuse(); }
  int32_t RepairTrash(const TString&) override { return Refuse(); }
  int32_t RemoveTrashItemsOlderThanDate(const TString&, QkAbsoluteTime) override {
    return Refuse();
  }
  int32_t AbortResumableCopy(const TString&, bool) override { return Refuse(); }

 private:
  // Private, so an override in a subclass can't call it and has to return a status of its own.
  static int32_t Refuse() { return kStatusNotSupported; }
};
