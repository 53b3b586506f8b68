// The records of applications' libraries in the cloud drive, and of the containers that list them.
#include "foundation/Log.h"
#include "foundation/Redaction.h"
#include "fsinfo/FSInfo.h"
#include "fsinfo/VirtualKinds.h"
#include "fsinfo/cloud/ProviderItems.h"
#include "fsinfo/providers/ProviderDomains.h"
#include "platform/icons/Icon.h"
#include "platform/sources/CloudAccounts.h"

using enum RecordFlag;
using Kind = FSInfoVirtualType;

namespace {

// The kind of the record alone decides: AllDataSeparatedCloudLibraries asks for the data separated
// domain, any other kind for the ordinary one. The ID that is stored and the ID that it is later
// compared with both come from here.
TRef<ZvString*> CloudDriveDomainIDOf(const TFSInfo& libraries) {
  return OstrelDriveDomainIDForDataSeparated(libraries.VirtualType() ==
                                             Kind::AllDataSeparatedCloudLibraries);
}

// A failed lookup is logged and otherwise passed over: the caller gets what the manager returned,
// which may be null.
TRef<YBItem*> ProviderItemOf(const QXContainer& library) {
  TRef<QkErrorRef> error;
  const TRef<YBItem*> item =
      YBItemManagerInstance()->itemForURL(library.documentsURL().get(), &error);
  if (error && LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "itemForURL error: %{public}@ for container %{public}@", error, &library);
  }
  return item;
}

}  // namespace

// -- One library

TFSInfo::TFSInfo(QXContainer* library) {
  BecomeVirtual(Kind::CloudLibrary, library->localizedName(), kContainer | kAlias);
  // A library that is still in its initial state gets a record all the same, but a hidden one.
  Set(kVisible, !library->isInInitialState());
  SetIconRef(CopyGenericIconRef(/*skipTypeInformation=*/false).get(), /*provisional=*/false);

  Store(&CloudPart::container, library);
  if (OstrelDriveYBFSEnabled()) SetYBItem(ProviderItemOf(*library).get());
  if (const TRef<ZvURL*> documents = library->documentsURL()) {
    QkURLPrefetchResourceProperties(documents.get(),
                                    ResourceKeySet(IterationFullSetOfPropertyKeys()));
    Store(&CloudPart::libraryURL, documents);
  }
  FetchSablewickProperties();
}

// Fails before the record becomes virtual: kStatusNotFound when the item has no URL, or else the
// status of initialize.
int32_t TFSInfo::Initialize(YBItem* library) {
  const TRef<QkURLRef> url = CopyURLForYBItem(library, /*createPlaceholder=*/false);
  if (!url) return kStatusNotFound;
  if (const int32_t status = initialize(url.get(), XjProperties::Fetch)) return status;

  // The name and flags of a library are laid over what initialize has set up from the folder, so
  // this has to follow it.
  BecomeVirtual(Kind::CloudLibrary, library->displayName(),
                kContainer | kAlias | kReadable | kWritable);
  // An item that gives no size leaves the sizes unknown, which is not the same as a size of 0.
  Set(kSizesKnown, library->documentSize().has_value());
  SetYBItem(library);
  return kStatusOK;
}

// A record of another kind still counts when its provider item is a container. With providers
// switched off there is no such item, and the kind alone decides.
bool TFSInfo::IsAppLibrary() const {
  if (fVirtualType == Kind::CloudLibrary) return true;
  const TRef<YBItem*> item = ProviderItemInUse(*this);
  return item && item->isContainer();
}

// -- The libraries of an account

TFSInfo::TFSInfo(QXAccountDescriptor* account, FSInfoVirtualType kind) : TFSInfo(kind) {
  // There may be no such account.
  const TString identifier = account ? account->accountIdentifier() : nullptr;
  // With the drive on a provider, AdoptLibraryCollection fills this field instead, with the ID of
  // a domain.
  if (!OstrelDriveYBFSEnabled()) Store(&CloudPart::accountIdentifier, identifier);
  // The account "me" is left out of the URL for AllCloudLibraries, which ends in "ostrel", and is
  // put in for the data separated kind, which ends in "ostrel/me".
  const TRef<QkURLRef> url =
      GetOstrelContainerURL(kind == Kind::AllCloudLibraries ? TString() : identifier);
  SetURLs(url, url);
  if (account) SetDisplayName(account->organizationName());
}

// Stores the collection together with the ID of the domain that it was asked for.
// ValidAppContainerYBCollection relies on the pair, so neither may be replaced alone.
void TFSInfo::AdoptLibraryCollection() {
  if (!OstrelDriveYBFSEnabled()) return;
  const TRef<ZvString*> domain = CloudDriveDomainIDOf(*this);
  Store(&CloudPart::libraryCollection,
        YBItemManagerInstance()->appLibraryCollectionForProviderDomainID(domain.get()));
  Store(&CloudPart::accountIdentifier, domain);
}

TRef<YBItemCollection*> TFSInfo::AppContainerYBCollection() const {
  return Stored(&CloudPart::libraryCollection);
}

// The collection holds only while the stored identifier equals the domain ID for this kind of
// record. With "earlier" stored and "box" expected, the mismatch is logged and the answer is null.
// A missing collection is null too, but is not logged.
TRef<YBItemCollection*> TFSInfo::ValidAppContainerYBCollection() const {
  const TRef<YBItemCollection*> collection = AppContainerYBCollection();
  if (!collection || AccountIdentifier() == TString(CloudDriveDomainIDOf(*this))) return collection;
  if (LogWithVantlogEnabled()) {
    LogMessage(TLogCategory::YBProvider, QkLogLevel::Error,
               "Found invalid app library collection for account identifier %{public}@",
               SanitizedStr(AccountIdentifier()));
  }
  return nullptr;
}

// -- The libraries in a backup

TRef<QkURLRef> TFSInfo::GetCloudLibDescriptorURL() const {
  // A CloudLibrary keeps its documents URL in the same field, so without the check of the kind
  // that would pass for a descriptor.
  return fVirtualType == Kind::CloudLibrariesInBackup ? Stored(&CloudPart::libraryURL) : nullptr;
}

TRef<QkURLRef> TFSInfo::GetMobileDocumentsURL() const {
  return fVirtualType == Kind::CloudLibrariesInBackup ? Stored(&CloudPart::mobileDocumentsURL)
                                                      : nullptr;
}

// Stores both URLs whatever the kind of the record; it is the two getters that hold them back from
// other kinds.
void TFSInfo::SetCloudLibDescriptorURLs(QkURLRef descriptor, QkURLRef mobileDocuments) const {
  Store(&CloudPart::libraryURL, descriptor);
  Store(&CloudPart::mobileDocumentsURL, mobileDocuments);
}
