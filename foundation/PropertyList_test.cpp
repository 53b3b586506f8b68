/*
 * Takes the shared map out of a handle and destroys the handle's list, showing that the map and a
 * late entry live on.
 */
#include "foundation/PropertyList.h"

#include <gtest/gtest.h>

namespace {

TEST(PropertyList, MapIsSharedAndOutlivesItsHandle) {
  auto list = std::make_unique<PropertyList>();
  const std::shared_ptr<PropertyMap> map = MapFromListRef(ToNodePropertyListRef(list.get()));
  list->fMap->emplace("pnam"_4cc, TPropertyValue(TString("name")));
  list = nullptr;
  EXPECT_EQ(map->at("pnam"_4cc).As<TString>().value, "name");
  EXPECT_FALSE(MapFromListRef(nullptr));
}

}  // namespace
