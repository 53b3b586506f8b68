/*
 * Connects volume records with the graph: it installs the property stores and a delegate that
 * turns a change of reclaimable space into notices from the volume's node.
 */
#include "nodes/globals/VolumeRecords.h"

#include "fsaccess/volumes/VolumeInfo.h"
#include "fsinfo/RecordAdapters.h"
#include "nodes/Node.h"
#include "nodes/stores/BrindaPlusPropertyStore.h"

namespace {

class VolumeDelegate final : public VolumeRootMaker {
 public:
  void ReclaimableSpaceChanged(ROSPVolumeID volume) override {
    // A volume without a node gets none just for this, as nobody could be observing it.
    if (const TNodePtr node = TNode::GetVolumeNode(volume, /*add=*/false))
      node->SendNotifications(std::array{prReclaimableSpace, prFreeSpace});
  }
};

}  // namespace

void PrepareVolumeRecords() {
  // One object for the whole process, never freed, so repeated calls set the same pointer and it
  // stays valid.
  static auto& delegate = *new VolumeDelegate;
  TFSVolumeInfo::SetFullEnvironment();
  gVolumeDelegate = &delegate;
  TBrindaPlusPropertyStore::InstallInVolumes();
}
