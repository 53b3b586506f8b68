#include "nodes/properties/TempProperties.h"

#include "nodes/Node.h"
#include "nodes/NodeOverflow.h"

bool TTempProperties::Covers(Property code) {
  constexpr Property kCodes[] = {prCreationDate, prModificationDate,     prLastUsedDate,
                                 prLogicalSize,  prKindWithoutPlatform,  prIconRef,
                                 prVyIcon,       prIsResumableCopyTarget};
  return std::ranges::find(kCodes, code) != std::end(kCodes);
}

int32_t TTempProperties::GetProperty(Property code, TPropertyReference& value) const {
  switch (code) {
    case prCreationDate:
      return value.SetAs(creationDate);
    case prModificationDate:
    case prLastUsedDate:
      return value.SetAs(modificationDate);
    case prLogicalSize:
      return value.SetAs(logicalSize);
    case prKindWithoutPlatform:
      return value.SetAs(kind);
    case prIconRef:
      return value.SetAs(icon);
    case prVyIcon:
      return value.SetAs(iconObject);
    case prIsResumableCopyTarget:
      return value.SetAs(false);
    default:
      return kStatusNoProperty;
  }
}

void TNode::AddTemporaryProperties(const TNodePtr& source) {
  if (!source) return;
  const TFSInfo::Ptr record = source->GetFSInfo();
  const auto made = std::make_shared<TTempProperties>();
  made->modificationDate = record->GetModificationDate();
  made->creationDate = record->GetCreationDate();
  made->logicalSize = record->GetLogicalSize();
  record->GetKindWithoutPlatform(made->kind, kOnlyWhatIsKnown);
  source->CopyIconRef(kNoOptions, made->icon);
  made->iconObject = record->FetchVyIcon();

  std::shared_ptr<const TTempProperties> snapshot = made;
  const std::lock_guard guard(InfoLock());
  Overflow().fTempProperties.swap(snapshot);
}

void TNode::RemoveTemporaryProperties() {
  std::shared_ptr<const TTempProperties> old;
  const std::lock_guard guard(InfoLock());
  if (fOverflow) fOverflow->fTempProperties.swap(old);
}

std::shared_ptr<const TTempProperties> TNode::TemporaryProperties() const {
  const std::lock_guard guard(InfoLock());
  return fOverflow ? fOverflow->fTempProperties : nullptr;
}
