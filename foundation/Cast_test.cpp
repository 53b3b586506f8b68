/*
 * Checks what each cast accepts: the core cast goes by the exact type ID, the framework cast takes
 * subclasses too, and the unchecked ones turn away only the null object. The last test is about
 * who keeps a cast object alive.
 */
#include "foundation/Cast.h"

#include <gtest/gtest.h>

#include "platform/metadata/MetadataItem.h"
#include "platform/objects/Collections.h"
#include "platform/objects/ServiceHandles.h"
#include "platform/objects/Values.h"

namespace {

TEST(Cast, CoreCastGivesTheObjectOnlyAsWhatItIs) {
  const TRef<ZvNumber*> number = ZvNumber::with(7);
  EXPECT_EQ(qk_cast<QkNumberRef>(number.get()), number.get());
  EXPECT_EQ(qk_cast<QkStringRef>(number.get()), nullptr);
  // Booleans have a type ID of their own, so the core cast refuses them as numbers, although
  // obix_cast accepts the same object as a ZvNumber.
  EXPECT_EQ(qk_cast<QkNumberRef>(kQkBooleanTrue), nullptr);
  EXPECT_EQ(qk_cast<QkBooleanRef>(kQkBooleanTrue), kQkBooleanTrue);
  EXPECT_EQ(qk_cast<QkStringRef>(kQkNull), nullptr);
  EXPECT_EQ(qk_cast<QkStringRef>(nullptr), nullptr);
}

TEST(Cast, UncheckedCastsStopOnlyAtTheNullObject) {
  ZvString* const text = "text"_qk;
  EXPECT_EQ(static_obix_cast<ZvObject>(text), text);
  EXPECT_EQ(static_obix_cast<ZvString>(kQkNull), nullptr);
  EXPECT_EQ(static_qk_cast<PwItemRef>(kQkNull), nullptr);
}

TEST(Cast, FrameworkCastTakesSubclasses) {
  const TRef<ZvMutableArray*> array = ZvMutableArray::withCapacity(0);
  EXPECT_EQ(obix_cast<ZvArray>(array.get()), array.get());
  EXPECT_EQ(obix_cast<ZvMutableArray>(ZvArray::with({})), nullptr);
  EXPECT_EQ(obix_cast<ZvNumber>(kQkBooleanTrue), kQkBooleanTrue);
  EXPECT_EQ(obix_cast<ZvString>(nullptr), nullptr);
}

TEST(Cast, ObjectsOfMissingServicesAreNone) {
  // Null results both when no class of this name is found and when the string is not of that
  // class.
  EXPECT_EQ(obix_cast<YBExtensionCollection>("text"_qk), nullptr);
  // The same lookup and kind test succeed for a class that is present.
  ASSERT_NE(ZvClassFromString("ZvString"), nullptr);
  EXPECT_TRUE(ZvClassFromString("ZvString")->isKindOf("text"_qk));
}

TEST(Cast, HolderOfACastObjectKeepsIt) {
  // Each call returns a temporary holder that is gone after the statement, so the cast has to give
  // a holder with its own reference.
  const auto make = [] { return TRef<QkStringRef>(ZvString::withUTF8("only held here")); };
  const TRef<ZvString*> framework = as_zv(make());
  const TRef<ZvString*> checked = obix_cast<ZvString>(make());
  EXPECT_EQ(framework->utf8(), checked->utf8());
}

}  // namespace
