// A fixture for tests of the live graph: an open library, a home folder and a folder to work in.
// Names are those in that folder, as in ItemTest.
//
// The well-known nodes last as long as the process, so each test needs a process of its own, as
// ctest gives it.
#pragma once

#include "events/watching/SystemNotifications.h"
#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordTest.h"
#include "nodes/Node.h"
#include "nodes/children/NodeIterator.h"
#include "nodes/globals/StartAndStop.h"
#include "nodes/sync/SyncOptions.h"
#include "tests/HomeFolder.h"

class GraphTest : public RecordTest {
 protected:
  using Names = std::vector<std::string>;

  // A fixture that prepares something before the library opens overrides this.
  void SetUp() override { Open(); }
  void TearDown() override {
    while (TContext::IsOpen()) Close();
    Settle();
  }

  static void Open() { OpenGraph(); }
  static void Close() { CloseGraph(); }

  // Waits for the work that is queued, and for what that queues. Not for timers, and not for the
  // kernel's news of a change: a test waits for those by event.
  static void Settle() {
    for (int round = 0; round < 6; ++round) {
      TSystemNotificationTask::SystemNotificationQueue()->sync([] {});
      for (const auto& volume : TFSVolumeInfo::CopyVolumeInfos()) {
        for (const auto& thread :
             {volume->GetVolumeSyncThread(), volume->GetPropertyUpdateThread()})
          if (thread) thread->GetSynchingRuvoQueue()->sync([] {});
      }
    }
  }

  // The node of an item, of the test's folder without a name; empty when there is none.
  TNodePtr Node(const std::string& name = "") const {
    TNodePtr node;
    return TNode::GetNodeFromPath(Text(At(name)), node, kNoOptions) == kStatusOK ? node : nullptr;
  }
  TNodePtr FileNode(const std::string& name, const std::string& text = "") const {
    File(name, text);
    return Node(name);
  }
  TNodePtr FolderNode(const std::string& name) const {
    Folder(name);
    return Node(name);
  }

  // As a client's iterator gives them: a folder that was never listed is listed now.
  static Names Children(const TNodePtr& folder) {
    Names names;
    const auto iterator = folder->NewNodeIterator(nullptr, kNoOptions);
    for (TNodePtr child = iterator ? iterator->First() : nullptr; child; child = iterator->Next())
      names.push_back(child->Name().Str());
    return names;
  }
  // Brings the node and its children in step with the disk, observed or not.
  static int32_t Sync(const TNodePtr& node) { return node->HandleSync(kSyncPopulate); }

  using RecordTest::Get;
  using RecordTest::Put;
  using RecordTest::ValueOf;
  // A property as a T, fetched if need be, with its status.
  template <class T>
  static std::pair<T, int32_t> Get(const TNodePtr& node, Property code,
                                   NodeRequestOptions options = kNoOptions) {
    T value = {};
    TPropertyReference reference(&value);
    const int32_t status = node->GetProperty(code, reference, nullptr, options);
    return {value, status};
  }
  template <class T>
  static T ValueOf(const TNodePtr& node, Property code) {
    const auto [value, status] = Get<T>(node, code);
    EXPECT_EQ(status, kStatusOK) << TQkURLInfo::PropertyToString(code).Str();
    return value;
  }
  template <class T>
  static int32_t Put(const TNodePtr& node, Property code, T value,
                     NodeRequestOptions options = kNoOptions) {
    return node->SetProperty(code, TPropertyReference(&value), nullptr, /*notify=*/true, options);
  }

  HomeFolder fHome{HomeFolder::Afterwards::kKeepPath};
};
