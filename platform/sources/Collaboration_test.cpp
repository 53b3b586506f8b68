/*
 * Checks that a document's originator is read and removed through the collaboration source, and
 * what is answered when there is none.
 */
#include "platform/sources/Collaboration.h"

#include "tests/FakeSources.h"

namespace {

TEST(CollaborationTest, TheOriginatorOfADocumentIsReadAndRemovedThroughTheSource) {
  WithSources(SourceMode::Legacy, [](FakeSources& sources) {
    const TRef<ZvURL*> url = URLFrom("/a.pdf", /*isDirectory=*/false);
    sources.collaboration->originators.Put("/a.pdf", {{"sender", "Ann"}});
    // The two objects are distinct, so this holds only if they are compared by their texts.
    EXPECT_TRUE(QkEqual(FyDocumentAttributes::documentAttributesForFileAtURL(url.get()).get(),
                        FyDocumentAttributes::with({{"sender", "Ann"}}).get()));
    EXPECT_EQ(FyDocumentAttributes::removeDocumentAttributesForFileAtURL(url.get()), nullptr);
    EXPECT_EQ(FyDocumentAttributes::documentAttributesForFileAtURL(url.get()), nullptr);
    // The attributes are already gone, so a second removal must report an error.
    EXPECT_NE(FyDocumentAttributes::removeDocumentAttributesForFileAtURL(url.get()), nullptr);
  });
}

TEST(CollaborationTest, WithoutASourceNothingIsSaidToBeRemoved) {
  // No sources are installed in this test.
  const TRef<ZvURL*> url = URLFrom("/a.pdf", /*isDirectory=*/false);
  EXPECT_NE(FyDocumentAttributes::removeDocumentAttributesForFileAtURL(url.get()), nullptr);
  EXPECT_FALSE(FyDocumentWorkflows::isSupportedContentType("application/pdf"_qk));
}

}  // namespace
