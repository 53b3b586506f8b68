/*
 * Wraps the items and decorations of a file provider and works out what their plain fields do not
 * give: URLs, the file number, names of people and labels. Items are interned, so their state is
 * put in order before the table sees it, while decorations are made anew on request. Labels come
 * from the registered source at each call and the file number from the disk; the rest is derived
 * from the held value.
 */
#include "platform/sources/ProviderItem.h"

#include <cmath>

#include "platform/items/URLFacts.h"
#include "platform/objects/InternedObjects.h"
#include "platform/sources/Registration.h"
#include "platform/sources/Replies.h"

namespace {

// Null without a source. The items come by value so that they can be moved into the call.
TRef<ZvArray*> LabelsOf(const tamsket::Decoration& decoration, std::vector<tamsket::Item> items) {
  const auto& source = RegisteredSources().fileProviders;
  if (!source) return nullptr;
  return AskSource([&] { return StringsFrom(source->Labels(decoration, std::move(items))); });
}

}  // namespace

TRef<YBItem*> YBItem::with(tamsket::Item item) {
  // The percentage of an empty file is easily 0/0, and with that no item would equal itself.
  for (tamsket::Transfer* transfer : {&item.state.download, &item.state.upload}) {
    // This must come before the table compares states. A percentage that is absent stays absent,
    // and only NaN becomes 0.
    if (transfer->percentage && std::isnan(*transfer->percentage)) transfer->percentage = 0;
  }
  return InternedObjects<YBItem>::shared().Get(std::move(item));
}

YBItem::~YBItem() {
  InternedObjects<YBItem>::shared().Forget(this);
}

TRef<ZvURL*> YBItem::fileURL() const {
  // The type alone does not settle it: a root or a container is a directory whatever its type
  // says.
  const bool isDirectory = isRootContainer() || isContainer() || value().type == "inode/directory";
  return URLFrom(value().path, isDirectory);
}

std::optional<uint64_t> YBItem::fileID() const {
  const TRef<ZvURL*> url = fileURL();
  ItemFacts facts;
  // Nothing is kept between calls, so an item made before its file exists finds the number once
  // the file is there.
  if (!url || KnowFacts(url.get(), kStatusFacts, facts) != kNoError) return std::nullopt;
  return facts.identifier;
}

TRef<ZvArray*> YBItem::decorations() const {
  std::vector<TRef<ZvObject*>> objects;
  for (const tamsket::Decoration& decoration : value().decorations)
    objects.emplace_back(YBItemDecoration::with(decoration));
  return ZvArray::with(std::move(objects));
}

TRef<ZvPersonNameComponents*> YBItem::ownerNameComponents() const {
  return NameComponentsFrom(state().owner);
}

TRef<ZvPersonNameComponents*> YBItem::creatorNameComponents() const {
  return NameComponentsFrom(state().creator);
}

TRef<ZvPersonNameComponents*> YBItem::mostRecentEditorNameComponents() const {
  return NameComponentsFrom(state().editor);
}

bool YBItem::isEqual(QkTypeRef other) const {
  const tamsket::Item* const item = ValueOf(other);
  // State is left out on purpose of the comparison, so an item equals its later versions. The hash
  // takes the identifier alone, which agrees with this: "i" in two domains gives one hash but
  // unequal items.
  return item && item->identifier == value().identifier && item->domain == value().domain;
}

std::string YBItem::description() const {
  // Domain "d" and identifier "i" go into the digest as "d/i".
  return DescriptionByDigest("YBItem", value().domain + "/" + value().identifier);
}

TRef<ZvObject*> YBItem::valueForKey(std::string_view key) const {
  if (key == "identifier") return itemIdentifier();
  if (key == "name") return displayName();
  if (key == "URL") return fileURL();
  return nullptr;
}

TRef<YBItemDecoration*> YBItemDecoration::with(tamsket::Decoration decoration) {
  return TAutoRef(new YBItemDecoration(std::move(decoration)));
}

TRef<ZvArray*> YBItemDecoration::labelsWithItem(const YBItem& item) const {
  return LabelsOf(value(), {item.value()});
}

TRef<ZvArray*> YBItemDecoration::labelsWithInfo(const std::vector<TRef<YBItem*>>& items) const {
  std::vector<tamsket::Item> values;
  // The order is kept, as the source expects the item before its ancestors. No entry may be null.
  for (const TRef<YBItem*>& item : items) values.push_back(item->value());
  return LabelsOf(value(), std::move(values));
}

bool YBItemDecoration::isEqual(QkTypeRef other) const {
  const tamsket::Decoration* const decoration = ValueOf(other);
  return decoration && *decoration == value();
}

std::string YBItemDecoration::description() const {
  return DescriptionByDigest("YBItemDecoration", value().identifier);
}
