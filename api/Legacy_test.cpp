#include "tamsket/Legacy.h"

#include "api/ClientTest.h"
#include "nodes/globals/GlobalNodes.h"

namespace {

using LegacyTest = ClientTest;

TEST_F(LegacyTest, VolumesAreWalkedLikeChildren) {
  const NodeIteratorRef volumes = NewVolumeIterator();
  bool hasBoot = false;
  for (TAutoRef volume(VolumeIteratorFirst(volumes)); volume;
       volume = TAutoRef(VolumeIteratorNext(volumes)))
    hasBoot |= NodeOf(volume) == TGlobalNodes::BootNode();
  EXPECT_TRUE(hasBoot);
  DisposeVolumeIterator(volumes);

  NodeContextClose();
  EXPECT_EQ(NewVolumeIterator(), nullptr);
}

}  // namespace
