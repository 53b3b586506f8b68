/*
 * Checks what ParseXml keeps of a document, and which documents it refuses as a whole.
 */
#include "platform/formats/Xml.h"

#include <gtest/gtest.h>

#include "tests/TemporaryFolder.h"

namespace {

TEST(Xml, GivesLocalNamesAndPlainText) {
  const auto root =
      ParseXml("<a xmlns:p='urn:p'><p:b xml:lang='d&amp;e'>1 &lt; <![CDATA[<2>]]></p:b></a>");
  ASSERT_TRUE(root && root->child("b"));
  EXPECT_EQ(root->child("b")->attribute("lang"), "d&e");
  EXPECT_EQ(root->child("b")->text, "1 < <2>");
}

TEST(Xml, RefusesWhatIsCutOrTooDeep) {
  std::string deep;
  // Every element is closed again, so that the depth alone is the reason to refuse.
  for (const char* tag : {"<a>", "</a>"}) {
    for (int i = 0; i < 100000; ++i) deep += tag;
  }
  EXPECT_FALSE(ParseXml(deep));
  EXPECT_FALSE(ParseXml("<a><b></b>"));
}

TEST(Xml, RefusesADefaultThatEveryElementWouldCopy) {
  EXPECT_FALSE(ParseXml("<!DOCTYPE a [<!ATTLIST b xmlns:p CDATA 'long'>]><a><b/><b/></a>"));
  // A declaration without a default is harmless and must still pass.
  EXPECT_TRUE(ParseXml("<!DOCTYPE a [<!ATTLIST b c (d|e) #IMPLIED>]><a><b/><b/></a>"));
}

TEST(Xml, ReadsNoFileThatADocumentNames) {
  const TemporaryFolder folder;
  const auto root = ParseXml("<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" +
                             folder.Write("secret", "secret") + "'>]><a>&e;</a>");
  // The document itself is accepted. Only the reference is dropped, so the file's text must not
  // appear in the element.
  ASSERT_TRUE(root);
  EXPECT_EQ(root->text, "");
}

}  // namespace
