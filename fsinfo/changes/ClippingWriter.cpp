/*
 * Writes the contents of a clipping file to both its forks: a property list to the data fork, and
 * resources with a drag table to the resource fork. Open must succeed before Write, which uses the
 * item and the open file that Open leaves behind. Write saves the old fork, replaces the
 * resources, then the data, and puts the old fork back if the data cannot be written. The property
 * list is the form that counts; the resources may be missing.
 */
#include "fsinfo/changes/ClippingWriter.h"

#include "foundation/StatusTranslation.h"
#include "fsinfo/changes/ClippingFormat.h"
#include "fsinfo/changes/DragTable.h"
#include "fsinfo/changes/RecordRoute.h"
#include "platform/files/FileData.h"
#include "platform/files/ForkStore.h"
#include "platform/formats/ResourceFile.h"
#include "tamsket/Status.h"

int32_t ClippingWriter::Open(const TFSInfo& record) {
  if (const int32_t status = ReachItemOf(record, fItem)) return status;
  // A symlink as the last part of the path is refused, so the data never goes to the file that it
  // leads to.
  if (const ErrorNumber error = Files::OpenRegularFile(fItem.place(), Files::Access::Write,
                                                       Files::Links::RefuseLast, fFile))
    return TranslatePOSIXError(error, nullptr);
  // The item may have been replaced between reaching and opening it, so the open file is compared
  // with the one that was reached.
  return IsOpenItem(fFile.descriptor(), fItem) ? kStatusOK : kStatusNotFound;
}

int32_t ClippingWriter::Write(QkDataRef propertyList, const Resources& resources, int32_t failure) {
  if (!propertyList) return failure;
  std::vector<uint8_t> oldFork;
  // The old fork is read whole before anything changes, since it is needed again if the data
  // cannot be written. A file without a fork, or a volume without support for them, is no error;
  // just the property list is written then.
  const ErrorNumber readError = Files::ForkStore::Read(fFile.descriptor(), oldFork);
  if (readError && readError != kENOATTR && readError != kENOTSUP)
    return TranslatePOSIXError(readError, nullptr);
  const bool hasFork = readError == kNoError;
  if (hasFork) {
    const ErrorNumber error = WriteResources(resources);
    // Resources that do not fit are given up, since the property list holds the values too. Any
    // other error ends the call before the data is touched.
    if (error && error != kENOSPC) return TranslatePOSIXError(error, nullptr);
  }
  if (Files::ReplaceData(fFile.descriptor(), propertyList->bytes()) != kNoError) {
    if (hasFork) Files::ForkStore::Write(fFile.descriptor(), oldFork);
    return failure;
  }
  // A write error may show up only on closing, so its result counts as well.
  return fFile.close() == kNoError ? kStatusOK : failure;
}

ErrorNumber ClippingWriter::WriteResources(const Resources& resources) const {
  // Too many values for one table are treated like a lack of space, so Write goes on with the
  // property list alone.
  if (resources.size() > DragTable::kMaxEntries) return kENOSPC;
  std::unique_ptr<ResourceFile> fork;
  // The fork is opened by its path, whereas the data file is already open. This is why the check
  // below compares the two before any resource is set.
  const ErrorNumber error = ResourceFile::open(fItem.place(), ResourceFile::Fork::Resource,
                                               Files::Access::ReadWrite, fork);
  // A fork in a form that is not ours may be another program's, and stays as it is.
  if (error) return error == kEINVAL || error == kENOATTR ? kNoError : error;
  if (!Files::IsStillAt(fItem.place(), fFile.descriptor())) return kENOENT;  // another file's fork

  DragTable table;
  // Each resource gets an entry in the table, since the reader finds values only through it.
  for (const auto& [type, data] : resources) {
    fork->setResource(type, kClippingResourceID, data.get());
    table.entries.push_back({type, kClippingResourceID});
  }
  fork->setResource(DragTable::kResourceType, DragTable::kResourceID,
                    ZvData::with(table.Bytes()).get());
  return fork->close();
}
