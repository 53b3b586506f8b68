/*
 * Remembers finished copies, so that later items can be made from them. Reach confirms that the
 * name still leads to the same item before it is used.
 */
#include "copyengine/EarlierCopies.h"

ErrorNumber EarlierCopies::Copy::Reach(int root, ReachedItem& copy) const {
  if (const ErrorNumber error = ReachBelow(root, path.substr(1), copy)) return error;
  const bool isThere =
      Files::Status(copy.place(), copy.status) == kNoError && copy.status.IsSameItem(status);
  return isThere ? kNoError : kENOENT;
}

void EarlierCopies::Add(const SourceItem& source, const FileStatus& copy) {
  const Copy made = {source.path, copy, source.status.modified};
  // An entry that still fits its source stays, so later links keep leading to one copy. One with
  // another date or size is overwritten.
  if (source.status.links > 1 && !OfLink(source))
    fLinks.insert_or_assign(source.info->GetObjectIdentifier(), made);
  // Here the first copy stays for good.
  if (source.cloneIdentifier != 0) fClones.try_emplace(source.cloneIdentifier, made);
}

auto EarlierCopies::OfLink(const SourceItem& source) const -> const Copy* {
  const auto found = fLinks.find(source.info->GetObjectIdentifier());
  const bool isThere = found != fLinks.end() &&
                       found->second.sourceModified == source.status.modified &&
                       found->second.status.size == source.status.size;
  return isThere ? &found->second : nullptr;
}

auto EarlierCopies::OfClone(const SourceItem& source) const -> const Copy* {
  const auto found = fClones.find(source.cloneIdentifier);
  return found == fClones.end() ? nullptr : &found->second;
}
