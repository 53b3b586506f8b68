// A fixture for tests of what nodes answer, store and announce.
#pragma once

#include <thread>

#include "events/tasks/NodeRequest.h"
#include "nodes/GraphTest.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"
#include "platform/threads/Clock.h"
#include "tests/NodeClient.h"

class PropertyTest : public GraphTest {
 protected:
  using Codes = std::vector<Property>;

  static int32_t Comment(const TNodePtr& node, const TString& text) {
    return Put(node, prWayfenComment, text);
  }
  static std::string CommentOf(const TNodePtr& node) {
    return Get<TString>(node, prWayfenComment).first.Str();
  }
  static int32_t Rename(const TNodePtr& node, const TString& name) {
    return Put(node, prName, name);
  }
  void RenameOnDisk(const std::string& from, const std::string& to) const {
    std::filesystem::rename(At(from), At(to));
  }

  // What the folder's file holds once all stores are written: "a:Iloc a:cmmt".
  std::string Saved(const std::string& folder = "") const {
    Settle();
    TFSVolumeInfo::FlushVolumes(/*force=*/true);
    return InFile(folder);
  }
  // Returns when what the volume has put off writing is written.
  void AwaitFlushTimer() const {
    Settle();
    AdvanceClock(std::chrono::seconds(6));
    const TRef<DispatchSemaphore*> done = DispatchSemaphore::make(0);
    Node()->GetVolumeInfo()->GetSynchingRuvoQueue()->after(std::chrono::seconds(0),
                                                           [done] { done->signal(); });
    done->wait();
  }
  std::string InFile(const std::string& folder = "") const {
    const auto store = TBrindaPlusPropertyStore::CreateReadOnlyPropertyStore(Item(folder));
    std::string text;
    for (const TPropertyInfoRef& record : store->GetProperties().Records()) {
      text += (text.empty() ? "" : " ") + record->Name().Str() + ":";
      for (int shift = 24; shift >= 0; shift -= 8)
        text += static_cast<char>(record->Code() >> shift);
    }
    return text;
  }

  // The client hears of the node, but nothing watches the disk for it. So every event is of the
  // test's own making.
  void Listen(const TNodePtr& node) {
    fClient.Observe(node, kNotifyCloudStatus);
    Settle();
    fClient.Take();
  }
  // The properties that were announced since the last call.
  Codes Announced() {
    Codes codes;
    for (const SeenEvent& event : fClient.Take()) {
      if (event.kind == kEventPropertyChanged) codes.push_back(event.property);
    }
    return codes;
  }

  static void OffMainThread(const std::function<void()>& steps) { std::jthread thread(steps); }

  NodeClient fClient;
  const TRef<TNodeRequest*> fRequest = TNodeRequest::Make(/*notifier=*/nullptr);
};
