#include "events/tasks/NodeRequest.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "nodes/aliases/AliasTest.h"
#include "nodes/globals/GlobalNodes.h"
#include "tamsket/Descriptor.h"

namespace {

using ExportsTest = AliasTest;

TEST_F(ExportsTest, ABookmarkLeadsBackToItsItemWhileThatExists) {
  TRef<QkDataRef> bookmark;
  ASSERT_EQ(FileNode("file")->CopyBookmarkDataTo(bookmark, nullptr), kStatusOK);
  std::filesystem::rename(At("file"), At("renamed"));
  TNodePtr node;
  ASSERT_EQ(TNode::GetNodeFromBookmarkData(bookmark.get(), node, kNoOptions), kStatusOK);
  EXPECT_EQ(node, Node("renamed"));

  std::filesystem::remove(At("renamed"));
  EXPECT_EQ(TNode::GetNodeFromBookmarkData(bookmark.get(), node, kNoOptions), kStatusNotFound);
  EXPECT_FALSE(node);
  EXPECT_EQ(TNode::GetNodeFromBookmarkData(nullptr, node, kNoOptions), kStatusNoPath);
}

TEST_F(ExportsTest, WithARequestTheBookmarkComesByEvent) {
  const TNodePtr file = FileNode("file");
  NodeClient client;
  client.Observe(file, kNotifySelf);
  TRef<QkDataRef> bookmark;
  EXPECT_EQ(file->CopyBookmarkDataTo(bookmark, TNodeRequest::Make(nullptr)->AsHandle()), kStatusOK);
  EXPECT_FALSE(bookmark);
  EXPECT_TRUE(client.WaitFor(kEventBookmarkData));
}

TEST_F(ExportsTest, ADescriptorHoldsTheBookmarkOrNothing) {
  const TNodePtr file = FileNode("file");
  ZqDesc descriptor;
  ASSERT_EQ(file->GetZqDesc(descriptor), kStatusOK);
  const TAutoRef<QkDataRef> data(descriptor.data);
  TNodePtr node;
  TNode::GetNodeFromBookmarkData(data.get(), node, kNoOptions);
  EXPECT_EQ(descriptor.descriptorType, kZqTypeBookmarkData);
  EXPECT_EQ(node, file);

  const TNodePtr places = TGlobalNodes::PlacesNode();
  EXPECT_EQ(places->GetZqDesc(descriptor), kStatusOK);
  EXPECT_EQ(descriptor.descriptorType, kZqTypeNull);
  EXPECT_EQ(descriptor.data, nullptr);
  TRef<QkDataRef> bookmark;
  EXPECT_EQ(places->CopyBookmarkDataTo(bookmark, nullptr), kStatusNoValue);
}

TEST_F(ExportsTest, OnlyClippingsAndSymlinksToThemGiveClippingData) {
  const TRef<ZvMutableDictionary*> clipping = ZvMutableDictionary::withCapacity(1);
  clipping->setObject(DataOf("words").get(), DataOf("TXET").get());
  ASSERT_EQ(FileRecord("note.textClipping")->AddClippingData(clipping.get()), kStatusOK);
  const TNodePtr link = LinkNode("link", "note.textClipping");
  Follow(link);

  uint32_t type = 0;
  for (const TNodePtr& node : {Node("note.textClipping"), link}) {
    TRef<QkDictionaryRef> data;
    ASSERT_EQ(node->CopyClippingData(type, data, nullptr), kStatusOK) << node->Name().Str();
    EXPECT_TRUE(QkEqual(data->objectForKey(DataOf("TXET").get()), DataOf("words").get()));
  }
  TRef<QkDictionaryRef> data;
  EXPECT_EQ(FileNode("file")->CopyClippingData(type, data, nullptr), kStatusNotClipping);
}

TEST_F(ExportsTest, AnAliasTellsWhereItsTargetWas) {
  TString path;
  EXPECT_EQ(FileNode("file")->CopyOriginalPath(path), kStatusNotAlias);
  const TNodePtr alias = AliasNode("alias", "file");
  std::filesystem::remove(At("file"));
  EXPECT_EQ(alias->CopyOriginalPath(path), kStatusOK);
  EXPECT_EQ(path, Text(At("file")));
}

}  // namespace
