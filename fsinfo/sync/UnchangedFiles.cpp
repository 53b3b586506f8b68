/*
 * Tells whether records from an earlier listing of a folder still hold, so that they can be kept.
 * NoteIfSettled marks a record whose change time lies clearly before its reading. Confirm later
 * finds the marked record by name, reads the item's status again and compares it with the facts
 * that the record's URL already knows. If they agree, the record gets the number of the current
 * reading.
 */
#include "fsinfo/sync/UnchangedFiles.h"

#include <cmath>
#include <tuple>

#include "platform/files/RawAttributes.h"
#include "platform/items/ItemReader.h"

using enum RecordFlag;

namespace {

// The kernel stamps changes by a coarse clock, so two within one tick bear the same time.
constexpr QkAbsoluteTime kLongestTick = 0.02;

ItemFacts KnownFacts(const TFSInfo& record) {
  ItemFacts facts;
  if (const TRef<QkURLRef> url = record.ItemURL()) url->knownValues().getFacts(facts);
  return facts;
}

// Whether all that the record tells comes from the file itself.
bool IsPlainFile(const TFSInfo& record) {
  const RecordFlags flags = record.Flags();
  return flags.Has(kRegularFile) &&
         !flags.HasAny(kContainer | kAlias | kApplication | kPlaceholder | kShowsProgress) &&
         !record.HasPart<CloudPart>() && !record.MetadataRecord();
}

// Ties references, not copies, so the facts must outlive the comparison.
auto Status(const ItemFacts& facts) {
  return std::tie(facts.volume, facts.identifier, facts.changed, facts.modified, facts.size,
                  facts.allocatedSize, facts.flags);
}

}  // namespace

bool UnchangedFiles::CanBeToldIn(const TFSInfo& folder) {
  if (!folder.IsLocalVolume()) return false;
  const std::string path = folder.Path().Str();
  std::vector<uint8_t> value;
  const ErrorNumber error =
      Files::ReadRawAttribute(Files::Place(path), Files::kItemRecordName, value);
  // A folder without the attribute still shows that its volume can look for one. Any other error
  // counts as no.
  return error == kNoError || error == kENOATTR;
}

void UnchangedFiles::NoteIfSettled(const TFSInfo& record, QkAbsoluteTime readAt) {
  const QkAbsoluteTime changed = KnownFacts(record).changed;
  const bool countsSeconds = changed == std::floor(changed);  // as old file systems do
  // A change time of 100.5 needs a reading after 100.52, a whole 100 one after 101.02. Without
  // this margin, a write just after the reading could leave the same time and go unnoticed.
  if (changed + kLongestTick + (countsSeconds ? 1 : 0) < readAt) record.Set(kSettled);
}

UnchangedFiles::UnchangedFiles(const TFSInfo& folder, std::span<const TFSInfo::Ptr> records,
                               uint64_t reading)
    : fRecords(records), fNames(records), fReading(reading), fFolderPath(folder.Path().Str()) {
  if (!fFolderPath.ends_with('/')) fFolderPath += '/';
}

bool UnchangedFiles::Confirm(const Files::Place& item, ItemReader& reader) const {
  const std::optional<size_t> position = fNames.Find(item.path());
  if (!position) return false;
  const TFSInfo& record = *fRecords[*position];
  if (!record.Has(kSettled) || !IsPlainFile(record) || !HasPathInFolder(record, item.path()))
    return false;

  // The rights are worked out again: a volume may have become read-only.
  const ItemFacts before = KnownFacts(record);
  ItemFacts now = before;
  now.known = kAttributeFacts | kSecurityFacts;
  if (reader.read(item, kStatusFacts | kRightsFacts, now) != kNoError) return false;
  if (Status(now) != Status(before)) return false;
  record.ConfirmAt(fReading);
  return true;
}

bool UnchangedFiles::HasPathInFolder(const TFSInfo& record, std::string_view name) const {
  const TRef<ZvString*> path = record.QkURL()->path();
  const std::string_view text = path->utf8();
  // The name alone does not do, as the record's item may have moved: for folder /a/ and name b,
  // only /a/b passes.
  return text.starts_with(fFolderPath) && text.substr(fFolderPath.size()) == name;
}
