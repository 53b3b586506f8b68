// Who shares a record's item, who edited it last, and the collaboration that it belongs to.
#include "foundation/Cast.h"
#include "foundation/Preferences.h"
#include "fsaccess/items/URLInfo.h"
#include "fsinfo/cloud/ProviderItems.h"
#include "fsinfo/cloud/SablewickFlags.h"
#include "fsinfo/metadata/PwItemRecord.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "fsinfo/providers/HighlightCenterTracker.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/items/MetadataAttributes.h"
#include "platform/metadata/MetadataKeys.h"
#include "platform/sources/CloudURLs.h"
#include "platform/sources/SourceKeys.h"

namespace {

using Person = TRef<ZvPersonNameComponents*>;

// The container of a search has a part of its own, so the two people have a place there too.
struct PersonField {
  Person QueryPart::*ofSearch;
  Person CloudPart::*ofItem;
};
constexpr PersonField kOwner{&QueryPart::shareOwner, &CloudPart::shareOwner};
constexpr PersonField kEditor{&QueryPart::lastEditor, &CloudPart::lastEditor};

Person StoredPerson(const TFSInfo& record, PersonField field) {
  return record.HasPart<QueryPart>() ? record.Stored(field.ofSearch) : record.Stored(field.ofItem);
}

void StorePerson(const TFSInfo& record, PersonField field, const Person& person) {
  const bool isSearch = record.VirtualType() == FSInfoVirtualType::QueryAlias ||
                        record.VirtualType() == FSInfoVirtualType::QueryHits ||
                        record.HasPart<QueryPart>();
  if (!isSearch || !record.Store(field.ofSearch, person)) record.Store(field.ofItem, person);
}

TRef<ZvObject*> CloudValue(QkURLRef url, QkStringRef key) {
  return TQkURLInfo::ObjectProperty(url, key, /*fetch=*/true);
}

void FetchPeopleFromCloudDrive(const TFSInfo& record, QkURLRef url, Person& owner, Person& editor) {
  const auto personFor = [&](QkStringRef key) {
    return obix_cast<ZvPersonNameComponents>(CloudValue(url, key));
  };
  const bool isTopLevel = qx_isTopLevelSharedItem(url);
  record.Store(&CloudPart::isTopLevelShared, isTopLevel);

  // The drive names no editor when that is the current user.
  const bool isModified = qx_isModifiedSinceShared(url);
  if (isModified) editor = personFor(kQkURLUbiquitousSharedItemMostRecentEditorNameComponentsKey);
  record.Store(&CloudPart::isLastModifiedByMe, isModified && !editor);

  owner = isTopLevel ? personFor(kQkURLUbiquitousSharedItemOwnerNameComponentsKey)
                     : qx_creatorNameComponents(url);
}

std::optional<TString> UnlessEmpty(TString text) {
  return text.IsEmpty() ? std::nullopt : std::optional(std::move(text));
}

}  // namespace

void TFSInfo::FetchSablewickProperties() const {
  const VKSablewickFlags flags = ComputeSablewickFlags();
  SetSablewickFlags(flags);
  if (!HasAny(flags, kCloudShared)) return;

  Person owner;
  Person editor;
  if (const TRef<YBItem*> item = ProviderItemInUse(*this); item && item->isShared()) {
    if (!HasAny(flags, kCloudSharedByMe)) owner = YBSharedItemCreator(item.get());
    editor = item->mostRecentEditorNameComponents();
  }
  const TRef<QkURLRef> url = ItemURL();
  const TRef<ZvObject*> permissions =
      CloudValue(url.get(), kQkURLUbiquitousSharedItemCurrentUserPermissionsKey);
  Store(&CloudPart::isReadOnlyShare,
        QkEqual(permissions.get(), ZvURLUbiquitousSharedItemPermissionsReadOnly));
  if (UseStratafileFramework() && qx_containerID(url.get()))
    FetchPeopleFromCloudDrive(*this, url.get(), owner, editor);
  SetOstrelSharePerson(owner.get());
  SetLastShareEditor(editor.get());
}

bool TFSInfo::IsReadOnlyShare() const {
  if (const TRef<YBItem*> item = ProviderItemInUse(*this))
    return item->state().role == tamsket::ShareRole::Participant && item->state().isReadOnlyShare;
  return UseStratafileFramework() && Stored(&CloudPart::isReadOnlyShare);
}

bool TFSInfo::IsTopLevelSharedItem() const {
  if (IsCollaborationInvitation()) return true;
  if (const TRef<YBItem*> item = ProviderItemInUse(*this)) return item->isTopLevelSharedItem();
  if (!IsQueryHit()) return Stored(&CloudPart::isTopLevelShared);
  const TPwItemRecord::Ptr hit = MetadataRecord();
  return hit && hit->BooleanAttribute(_kPwItemIsShared);
}

bool TFSInfo::IsLastModifiedByMe() const {
  if (const TRef<YBItem*> item = ProviderItemInUse(*this))
    return item->isLastModifiedByCurrentUser();
  return UseStratafileFramework() && Stored(&CloudPart::isLastModifiedByMe);
}

// -- People

Person TFSInfo::CopyOstrelSharePerson() const {
  return StoredPerson(*this, kOwner);
}

Person TFSInfo::CopyLastShareEditor() const {
  return StoredPerson(*this, kEditor);
}

void TFSInfo::SetOstrelSharePerson(ZvPersonNameComponents* owner) const {
  StorePerson(*this, kOwner, owner);
}

void TFSInfo::SetLastShareEditor(ZvPersonNameComponents* editor) const {
  StorePerson(*this, kEditor, editor);
}

TString TFSInfo::CopyOstrelSharePersonString() const {
  if (!UseStratafileFramework() && !UseBaylineFramework()) return TString();
  const TPwItemRecord::Ptr hit = MetadataOfHit();
  return hit ? hit->GetOrFetchOstrelSharePerson() : TString();
}

// Nobody is the same as somebody of whose name nothing is known.
bool TFSInfo::PersonEqual(const ZvPersonNameComponents* a, const ZvPersonNameComponents* b) {
  static const ZvPersonNameComponents* const nameless = ZvPersonNameComponents::with({}).detach();
  return QkEqual(a ? a : nameless, b ? b : nameless);
}

// -- Collaborations

void TFSInfo::FetchCollaborationID() const {
  if (IsVirtual()) return;
  const TRef<ZvObject*> value =
      _PwItemCopyExAttrWithURL(QkURL().get(), kPwItemCollaborationIdentifier);
  const TString identifier = qk_cast<QkStringRef>(value.get());
  if (!identifier.IsEmpty() || HasPart<CloudPart>())
    Store(&CloudPart::collaborationIdentifier, identifier);
}

std::optional<TString> TFSInfo::KwHighlightID() const {
  if (const TRef<YqCollaborationHighlight*> highlight = KwHighlight())
    return TString(highlight->collaborationIdentifier());
  if (!IsVirtual()) return Stored(&CloudPart::collaborationIdentifier);
  const TPwItemRecord::Ptr hit = MetadataOfHit();
  return hit ? UnlessEmpty(hit->GetOrFetchKwHighlightID()) : std::nullopt;
}

void TFSInfo::SetKwHighlight(const YqCollaborationHighlight* highlight) const {
  const VKHighlightCenterTracker* const tracker = VKHighlightCenterTracker::shared();
  Store(&CloudPart::highlight,
        tracker ? tracker->fetchAttributionsForHighlight(highlight) : nullptr);
}

std::optional<TString> TFSInfo::QueryHitInvitationID() const {
  const TPwItemRecord::Ptr metadata = MetadataRecord();
  if (!metadata || IsCollaborationInvitation() || !IsTopLevelSharedItem()) return std::nullopt;
  return UnlessEmpty(metadata->GetOrFetchStringAttribute(kPwItemCollaborationIdentifier));
}

bool TFSInfo::IsAcceptedCollaboration() const {
  if ((IsVirtual() && !IsQueryHit()) || IsCollaborationInvitation()) return false;
  const std::optional<TString> identifier = KwHighlightID();
  return identifier && !identifier->IsEmpty() && CopyHighlightWithID(*identifier);
}

bool TFSInfo::IsCollaborationInvitation() const {
  return IsQueryHit() && RzItem();
}

// -- Properties

int32_t PropertyFunctions::GetOstrelSharePerson(const PropertyRead& read) {
  return read.Answer<ZvObject*>(read.record.CopyOstrelSharePerson().get());
}

int32_t PropertyFunctions::GetOstrelSharePersonString(const PropertyRead& read) {
  return read.Answer(read.record.CopyOstrelSharePersonString());
}

int32_t PropertyFunctions::GetOstrelLastEditor(const PropertyRead& read) {
  return read.Answer<ZvObject*>(read.record.CopyLastShareEditor().get());
}

int32_t PropertyFunctions::GetOstrelLastModifiedByMe(const PropertyRead& read) {
  return read.Answer(read.record.IsLastModifiedByMe());
}

int32_t PropertyFunctions::GetIsTopLevelSharedItem(const PropertyRead& read) {
  return read.Answer(read.record.IsTopLevelSharedItem());
}

int32_t PropertyFunctions::GetKwHighlight(const PropertyRead& read) {
  TRef<YqCollaborationHighlight*> highlight = read.record.KwHighlight();
  if (!highlight) {
    if (const std::optional<TString> identifier = read.record.KwHighlightID())
      highlight = CopyHighlightWithID(*identifier);
  }
  return read.Answer<ZvObject*>(highlight.get());
}

int32_t PropertyFunctions::GetKwHighlightID(const PropertyRead& read) {
  const std::optional<TString> identifier = read.record.KwHighlightID();
  if (!identifier && !read.record.IsVirtual()) return kStatusPending;
  return read.Answer(identifier.value_or(TString()));
}
