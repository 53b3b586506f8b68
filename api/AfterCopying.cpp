#include "tamsket/AfterCopying.h"

#include <cstring>

#include "api/Entry.h"
#include "copyengine/Checksum.h"
#include "foundation/StatusTranslation.h"
#include "fsaccess/items/URLInfo.h"
#include "fsaccess/items/XattrNames.h"
#include "operations/NodeDelete.h"
#include "platform/files/ItemAttributes.h"

namespace {

// All of them, also those that copies of the user do without. A second fork is the user's data;
// other attributes may be left behind.
VKStatus TransferExtendedAttributes(const ReachedItem& from, const ReachedItem& to) {
  std::vector<std::string> names;
  const ErrorNumber ofListing = Files::ListAttributes(from.place(), names);
  // A volume without attributes has none to lose.
  if (ofListing != kNoError && ofListing != kENOTSUP) return TranslateXAttrError(ofListing);
  for (const std::string& name : names) {
    std::vector<uint8_t> value;
    if (const ErrorNumber error = Files::ReadAttribute(from.place(), name, value))
      return TranslateXAttrError(error);
    const ErrorNumber error = Files::WhileWritable(
        to.place(), to.status, [&] { return Files::WriteAttribute(to.place(), name, value); });
    if (error != kNoError && name == Files::kResourceForkName) return TranslateXAttrError(error);
  }
  return kStatusOK;
}

}  // namespace

// -- Metadata and permissions

VKStatus _NodeSetMetaDataForBackup(const char* sourcePath, const char* destinationPath) {
  return Entry([&] {
    TQkURLInfo source;
    TQkURLInfo destination;
    VKStatus status = source.Initialize(sourcePath);
    if (status == kStatusOK) status = destination.Initialize(destinationPath);
    ReachedItem from;
    ReachedItem to;
    if (status == kStatusOK) status = source.Reach(from);
    if (status == kStatusOK) status = destination.Reach(to);
    if (status == kStatusOK) status = TransferExtendedAttributes(from, to);
    if (status != kStatusOK) return status;

    TRef<QkFileSecurityRef> security;
    status = source.CopySecurityForCopy(CopyOperationKind::Backup, security, /*forWriting=*/false,
                                        /*keepACL=*/true, /*addBackupGuard=*/true);
    if (status != kStatusOK) return status;
    // Date objects are less exact than the disk. Below, one that says the same changes nothing.
    Files::SetTimes(to.place(), to.status.accessed, from.status.modified);
    const auto copyOf = [](const TRef<QkDateRef>& date) { return date ? date->copy() : nullptr; };
    const TRef<ZvDictionary*> values = ZvDictionary::with({
        {kQkURLCreationDateKey, copyOf(source.CopyCreationDate())},
        {kQkURLContentModificationDateKey, copyOf(source.CopyModificationDate())},
        {kQkURLIsUserImmutableKey, source.IsUserImmutable() ? kQkBooleanTrue : nullptr},
        {kQkURLFileSecurityKey, security},
    });
    return destination.SetResourceProperties(values.get());
  });
}

VKStatus _NodeApplyPermissionsRecursively(QkURLRef url) {
  return Entry([&] {
    const auto given = qk_cast<QkURLRef>(url);
    if (!given) return kStatusNoValue;
    TQkURLInfo folder;
    const VKStatus status = folder.Initialize(TQkURLInfo::CopyPathURLIfPossible(given).get(),
                                              /*fetch=*/true, /*full=*/true);
    return status == kStatusOK ? folder.CopyPermissionsDeep() : status;
  });
}

// -- Checksums

NodeChecksumResult _NodeVerifyCopyChecksum(QkURLRef url, uint32_t* stored, uint32_t* computed) {
  if (stored) *stored = 0;
  if (computed) *computed = 0;
  const VKStatus result = Entry([&] {
    const TRef<ZvString*> held = FileSystemPathOf(qk_cast<QkURLRef>(url));
    if (!held) return kChecksumMissing;
    const Files::Place path(*held);
    std::vector<uint8_t> value;
    const ErrorNumber error = Files::ReadAttribute(path, ChecksumXattrName(), value);
    if (error == kENOATTR || error == kENOTSUP) return kChecksumMissing;
    uint32_t expected = 0;
    if (error != kNoError || value.size() != sizeof expected) return kChecksumUnreadable;
    std::memcpy(&expected, value.data(), sizeof expected);
    if (stored) *stored = expected;

    OpenFile file;
    uint32_t found = 0;
    if (Files::OpenRegularFile(path, Files::Access::Read, Files::Links::RefuseLast, file) !=
            kNoError ||
        !ChecksumComputeForFileDescriptor(file.descriptor(), found))
      return kChecksumFileUnreadable;
    if (computed) *computed = found;
    return found == expected ? kChecksumMatches : kChecksumDiffers;
  });
  return result < 0 ? kChecksumFileUnreadable : result;  // no memory
}

// -- Copies that were interrupted

VKStatus NodeAbortResumableCopy(NodeRef handle) {
  return Entry([&] {
    const TNode* const copy = Weak(handle);
    return copy ? AbortResumableCopy(*copy) : kStatusNoItem;
  });
}

QkStringRef NodeCopyResumableCopySourcePath(NodeRef handle, bool verify) {
  return Entry([&]() -> TRef<QkStringRef> {
    const TNode* const copy = Weak(handle);
    if (!copy) return nullptr;
    const TString path = TQkURLInfo::SourcePathForResumableCopy(copy->GetFSInfo()->QkURL().get());
    if (verify) {
      const auto source = std::make_shared<TQkURLInfo>();
      QkAbsoluteTime checkpoint = 0;
      if (path.IsEmpty() || source->Initialize(path.c_str()) != kStatusOK ||
          !TQkURLInfo::IsSuspendedCopyOfSource(copy->Path().c_str(), source, checkpoint))
        return nullptr;
    }
    return path.Held();
  });
}
