// A fixture for tests of metadata records and hits.
#pragma once

#include "fsinfo/RecordTest.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "platform/items/MetadataAttributes.h"
#include "tamsket/PropertyCodes.h"
#include "tests/HomeFolder.h"

class MetadataTest : public RecordTest {
 protected:
  using Attributes = std::initializer_list<std::pair<QkStringRef, TRef<ZvObject*>>>;

  TPwItemRecord::Ptr Metadata(const std::string& name) const {
    return TPwItemRecord::Make(PwItemCreateWithURL(URL(name).get()).get());
  }
  static TPwItemRecord::Ptr Invitation(Attributes attributes, QkStringRef identifier = "1"_qk,
                                       QkStringRef bundle = "messages"_qk) {
    const TRef<ZvDictionary*> values = ZvDictionary::with(attributes);
    return TPwItemRecord::Make(RzSearchableItem::with(identifier, bundle, values.get()).get());
  }
  // A hit whose query delivered no values.
  TFSInfo::Ptr Hit(const std::string& name) const {
    return std::make_shared<TFSInfo>(Metadata(name));
  }

  // On the disk, behind the back of every record.
  void Store(const std::string& name, Attributes attributes) const {
    EXPECT_EQ(_PwItemSetAttributesWithURL(URL(name).get(), ZvDictionary::with(attributes).get()),
              kNoError);
  }
  TRef<ZvObject*> Stored(const std::string& name, QkStringRef attribute) const {
    return PwItemCopyAttribute(PwItemCreateWithURL(URL(name).get()).get(), attribute);
  }

 private:
  HomeFolder fHome;  // the user's recent files must not take part
};

MATCHER_P(IsObject, expected, "") {
  return expected && QkEqual(arg.get(), TRef<ZvObject*>(expected).get());
}
