// These tests use the machine's own MIME database.
#include "platform/types/Type.h"

#include <gtest/gtest.h>

#include "platform/types/TypeCodes.h"

namespace {

// Hands back the TRef, since a dynamic type is kept alive only by being counted.
TRef<ZbType*> OfExtension(QkStringRef extension, const ZbType* conformingTo = ZbTypeData()) {
  return ZbType::typeWithFilenameExtension(extension, conformingTo);
}

TEST(Type, AnExtensionIsReadAsThatOfAFileOrOfAPackage) {
  // The capitals check that case does not matter in an extension.
  EXPECT_EQ(OfExtension("PNG"_qk)->identifier()->utf8(), "image/png");
  EXPECT_EQ(OfExtension("json"_qk)->identifier()->utf8(), "application/json");
  EXPECT_TRUE(OfExtension("ttf"_qk)->conformsToType(ZbTypeFont()));
  EXPECT_EQ(OfExtension("app"_qk, ZbTypePackage()).get(), ZbTypeApplication());
  // Asked for as a package, "png" gives a dynamic type below ZbTypePackage, and so a directory.
  EXPECT_TRUE(OfExtension("png"_qk, ZbTypePackage())->conformsToType(ZbTypeDirectory()));
  // The default parent is data, which an application is not.
  EXPECT_FALSE(OfExtension("app"_qk)->conformsToType(ZbTypeApplication()));
  EXPECT_FALSE(OfExtension(""_qk));
}

TEST(Type, AnUnknownExtensionGivesADynamicTypeThatItsIdentifierGivesAgain) {
  const TRef<ZbType*> type = OfExtension("nobodys"_qk);
  EXPECT_TRUE(type->isDynamic());
  EXPECT_TRUE(type->conformsToType(ZbTypeData()));
  // The two are separate objects, so they are compared by QkEqual and not by address.
  EXPECT_TRUE(QkEqual(type.get(), ZbType::typeWithIdentifier(type->identifier()).get()));
  // The parent is part of the identifier, so the same extension as a package is another type.
  EXPECT_FALSE(QkEqual(type.get(), OfExtension("nobodys"_qk, ZbTypePackage()).get()));
  // Neither declared nor marked by a dynamic prefix, so nothing is made up for it.
  EXPECT_FALSE(ZbType::typeWithIdentifier("public.url"_qk));
}

TEST(TypeCodes, OnlyPlainCounterpartsHaveAnIdentifier) {
  const auto identifier = [](QkStringRef code) {
    return ZbTypeCreatePreferredIdentifierForTag(kZbTagClassOSType, code, kZbTypeData);
  };
  for (QkStringRef code : {"TEXT"_qk, "utf8"_qk, "RTF "_qk, "JPEG"_qk}) {
    EXPECT_FALSE(ZbTypeIsDynamic(identifier(code).get()));
    EXPECT_TRUE(QkEqual(
        ZbTypeCopyPreferredTagWithClass(identifier(code).get(), kZbTagClassOSType).get(), code));
  }
  EXPECT_EQ(identifier("TEXT"_qk)->utf8(), "text/plain");
  // Codes depend on case: only "HTML" is in the table.
  EXPECT_TRUE(ZbTypeIsDynamic(identifier("html"_qk).get()));
}

TEST(TypeCodes, EveryCodeComesBackFromItsText) {
  for (uint32_t byte = 0; byte < 256; ++byte) {
    // Puts the byte in the second and fourth places: 0xE9 gives 0x41E942E9. So the zero byte and
    // those from 0x80 up make the round trip too.
    const uint32_t code = 0x41004200 | byte << 16 | byte;
    EXPECT_EQ(ZbGetOSTypeFromString(ZbCreateStringForOSType(code).get()), code);
  }
  // Six bytes are not the four of a code.
  EXPECT_EQ(ZbGetOSTypeFromString("longer"_qk), 0u);
}

}  // namespace
