// For tests of shared file lists: a list in a home folder of its own, and its items by name.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "platform/lists/LiveList.h"
#include "tests/HomeFolder.h"

// Drives a shared file list through its public calls and turns items into strings, so tests
// compare names and targets. A derived fixture or the test must set fList before it calls
// Snapshot, Insert or Observe. After Observe, a notice travels from the list to fQueue, where
// Signal raises fNotices; AwaitNotice and HasNotice each take one notice from that count.
class ListTest : public testing::Test {
 protected:
  ~ListTest() override {
    // The list outlives the test, and a notice after this point would signal a semaphore that is
    // gone.
    if (fIsObserving) StopObserving();
  }

  // Lists are endless, so it is kept where the leak checker sees it.
  static XjSharedFileListRef ListOn(std::unique_ptr<ListSource> source) {
    static auto& lists = *new std::vector<XjSharedFileListRef>;
    return lists.emplace_back(new XjSharedFileList(std::move(source)));
  }

  static TRef<ZvURL*> URL(const std::string& text) {
    const TRef<ZvString*> string = ZvString::withFileName(text);
    // A text such as "/srv" is a path, and one such as "x-test:a" is a URL as it stands.
    return text.starts_with('/') ? ZvURL::fileURL(string.get(), /*isDirectory=*/false)
                                 : ZvURL::withString(string.get());
  }
  static std::string NameOf(const TRef<XjSharedFileListItemRef>& item) {
    return std::string(XjSharedFileListItemCopyDisplayName(item.get())->utf8());
  }
  static std::string TargetOf(const TRef<XjSharedFileListItemRef>& item) {
    const TRef<ZvURL*> url = XjSharedFileListItemCopyResolvedURL(item.get(), 0, nullptr);
    if (!url) return "none";
    return std::string((url->isFileURL() ? url->path() : url->absoluteString())->utf8());
  }
  static bool Has(const TRef<XjSharedFileListItemRef>& item, QkStringRef key) {
    // A property that the item lacks comes back null and so counts as false.
    return XjSharedFileListItemCopyProperty(item.get(), key).get() == kQkBooleanTrue;
  }

  // A list that cannot be read has no snapshot, and value() then throws and fails the test.
  XjSharedFileListSnapshot Snapshot() const { return XjSharedFileListCopySnapshot(fList).value(); }
  // With spaces between them.
  std::string Names() const {
    std::string names;
    for (const auto& item : Snapshot().items) names += (names.empty() ? "" : " ") + NameOf(item);
    return names;
  }
  TRef<XjSharedFileListItemRef> Item(const std::string& name) const {
    for (const auto& item : Snapshot().items) {
      if (NameOf(item) == name) return item;
    }
    return nullptr;
  }
  // An item that stands for no file.
  TRef<XjSharedFileListItemRef> Insert(const std::string& name,
                                       XjSharedFileListItemRef after = nullptr) const {
    return XjSharedFileListInsertItemURL(fList, after, ZvString::withFileName(name).get(),
                                         URL("x-test:" + name).get(), nullptr);
  }

  void Observe() {
    XjSharedFileListAddObserverOnQueue(fList, fQueue.get(), Signal, fNotices.get());
    fIsObserving = true;
    Snapshot();  // behind the reading that a new observer causes
  }
  void StopObserving() {
    XjSharedFileListRemoveObserverOnQueue(fList, fQueue.get(), Signal, fNotices.get());
    // The empty block runs behind the notices already queued, so none of them is still using
    // fNotices afterwards.
    fQueue->sync([] {});
    fIsObserving = false;
  }
  void AwaitNotice() const { fNotices->wait(); }
  bool HasNotice() const {
    // Notices that the list has already queued are counted first. The wait of zero then takes one
    // if there is one, and does not block.
    fQueue->sync([] {});
    return fNotices->wait(std::chrono::nanoseconds(0));
  }

  HomeFolder fHome;
  XjSharedFileListRef fList = nullptr;
  const TRef<DispatchQueue*> fQueue = DispatchQueue::make("observer");

 private:
  static void Signal(XjSharedFileListRef, void* notices) {
    static_cast<DispatchSemaphore*>(notices)->signal();
  }

  const TRef<DispatchSemaphore*> fNotices = DispatchSemaphore::make(0);
  bool fIsObserving = false;
};
