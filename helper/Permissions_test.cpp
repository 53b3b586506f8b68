/*
 * Sends requests to change what a folder holds to a running helper, then reads the modes from the
 * disk. The fixture makes a small tree with a plain file and, one level down, a program that its
 * owner may execute. The kinds are given as bare numbers: 1 asks for an owner, 3 for a mode, 4 for
 * an access list, 5 for all of them, and 6 passes on what the folder has itself.
 */
#include <chrono>
#include <future>

#include "helper/HelperTest.h"

using namespace HelperProtocol;

namespace {

class HelperPermissionsTest : public HelperTest {
 protected:
  HelperPermissionsTest() {
    for (const char* name : {"tree/file", "tree/folder/program"}) File(name);
    SetMode("tree/folder/program", 0700);
  }

  VrelMessage Request(int64_t kind) const {
    return HelperTest::Request(kSetChildPermissions.request, "tree").set(kRequestedOperation, kind);
  }
};

TEST_F(HelperPermissionsTest, FilesKeepOnlyTheirRightToExecute) {
  SetMode("tree/folder", 0);  // the new mode opens it
  EXPECT_EQ(Send(Request(3).set(kMode, 06750)), kStatusOK);
  EXPECT_EQ(ModeOf("tree/folder"), 06750u);
  // Execute bits come from the file and the rest from the request: 06750 without set-ID and
  // execute bits is 0640, and the program's own 0100 makes that 0740.
  EXPECT_EQ(ModeOf("tree/file"), 0640u);
  EXPECT_EQ(ModeOf("tree/folder/program"), 0740u);
  EXPECT_EQ(ModeOf("tree"), 0755u);
}

TEST_F(HelperPermissionsTest, AModeThatClosesAFolderStillReachesWhatItHolds) {
  EXPECT_EQ(Send(Request(3).set(kMode, 0)), kStatusOK);
  EXPECT_EQ(ModeOf("tree/folder"), 0u);
  // The folder got its mode after its contents, and has to be opened again before the program's
  // mode can be read.
  SetMode("tree/folder", 0700);
  EXPECT_EQ(ModeOf("tree/folder/program"), 0100u);
}

TEST_F(HelperPermissionsTest, AFolderPassesOnItsOwn) {
  SetMode("tree", 0750);
  EXPECT_EQ(Send(Request(6)), kStatusOK);
  EXPECT_EQ(ModeOf("tree/folder"), 0750u);
  EXPECT_EQ(ModeOf("tree/folder/program"), 0740u);
}

TEST_F(HelperPermissionsTest, APauseHoldsIt) {
  client.PauseHelper();
  auto status = std::async(std::launch::async, [&] { return Send(Request(3).set(kMode, 0700)); });
  EXPECT_EQ(status.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  // Must come before get(), which would otherwise wait for a reply that the pause holds back.
  client.ResumeHelper();
  EXPECT_EQ(status.get(), kStatusOK);
}

TEST_F(HelperPermissionsTest, WhatCannotBeChangedIsReported) {
  // Zero is a real value here, root, which a user may not give items to.
  EXPECT_EQ(Send(Request(1).set(kOwner, 0)), kStatusAccessDenied);
  SetMode("tree", 0600);
  EXPECT_EQ(Send(Request(6)), kStatusAccessDenied);
  SetMode("tree", 0700);
}

TEST_F(HelperPermissionsTest, ARequestNeedsItsValues) {
  EXPECT_EQ(Send(Request(1)), kStatusBadParameter);
  // Kind 5 needs owner, group and mode together. The mode is missing, so it fails before an item
  // is changed.
  EXPECT_EQ(Send(Request(5).set(kOwner, 1).set(kGroup, 1)), kStatusBadParameter);
  EXPECT_EQ(Send(Request(4)), kStatusOK);  // without a list, those of the items stay
  for (const int64_t kind : {7, 8}) EXPECT_EQ(Send(Request(kind)), kStatusNotSupported);
  EXPECT_EQ(Send(Request(4).set(kAccessList, "!#acl 1")), kStatusNotSupported);
}

}  // namespace
