// Gathers a record's version texts, once and on request.
#include "fsinfo/types/VersionData.h"

#include <span>

#include "foundation/Cast.h"
#include "fsinfo/RecordAdapters.h"
#include "fsinfo/properties/PropertyFunctions.h"
#include "platform/formats/FontNames.h"
#include "platform/objects/Locale.h"
#include "platform/system/Bundle.h"

namespace {

// Nothing when the item has no such source of versions.
using Versions = std::optional<TVersionData>;

// -- Information dictionaries

TString TextIn(const QkDictionary& information, QkStringRef key) {
  return qk_cast<QkStringRef>(information.objectForKey(key));
}

TVersionData VersionsIn(const QkDictionary& information) {
  TVersionData versions;
  versions.shortVersion = TextIn(information, "QkBundleShortVersionString"_qk);
  versions.longVersion = TextIn(information, "QkBundleGetInfoString"_qk);
  return versions;
}

Versions FetchPlistVersion(QkURLRef url) {
  const TRef<QkBundle*> bundle = url ? QkBundle::withURL(url) : nullptr;
  if (!bundle) return std::nullopt;
  TVersionData versions = VersionsIn(*bundle->infoDictionary());
  versions.copyright = TextIn(*bundle->infoDictionary(), "ZvHumanReadableCopyright"_qk);
  return versions;
}

Versions FetchFlatFileVersion(QkURLRef url) {
  const TRef<QkDictionaryRef> information = url ? QkBundleCopyInfoDictionaryForURL(url) : nullptr;
  return information ? Versions(VersionsIn(*information)) : std::nullopt;
}

// -- Version resources

// Takes a length byte and its text off the bytes. Empty, and leaves no bytes, when they end early.
TString TakeCountedText(std::span<const uint8_t>& bytes) {
  if (bytes.empty() || bytes.front() >= bytes.size()) {
    bytes = {};
    return {};
  }
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()) + 1, bytes.front());
  bytes = bytes.subspan(1 + text.size());
  return ZvString::withRomanText(text);
}

// Six bytes of numbers, the short version, the long version.
TVersionData VersionsIn(const QkData& resource) {
  constexpr size_t kNumbersSize = 6;
  std::span<const uint8_t> bytes = resource.bytes();
  bytes = bytes.subspan(std::min(kNumbersSize, bytes.size()));
  TVersionData versions;
  versions.shortVersion = TakeCountedText(bytes);
  versions.longVersion = TakeCountedText(bytes);
  return versions;
}

Versions FetchOldStyleVersion(const TFSInfo& record) {
  constexpr int16_t kOfItem = 1;
  constexpr int16_t kOfSystem = 2;
  const bool isInDataFork = record.Name().Held()->pathExtension()->isEqualToString(*"dfont"_qk);
  const StOpenResourceForkReadOnly fork(
      ForkOwner(record), isInDataFork ? ResourceFile::Fork::Data : ResourceFile::Fork::Resource);

  QkDataRef ofItem = fork.GetResource("vers"_4cc, kOfItem);
  if (!ofItem) ofItem = fork.GetResource("gvrs"_4cc, kOfItem);
  const QkDataRef ofSystem = fork.GetResource("vers"_4cc, kOfSystem);
  if (!ofItem && !ofSystem) return std::nullopt;

  TVersionData versions = ofItem ? VersionsIn(*ofItem) : TVersionData();
  if (ofSystem) versions.systemVersion = VersionsIn(*ofSystem).longVersion;
  return versions;
}

// -- Fonts

// The text that the fonts of a file agree on. One that differs clears it, and the next starts anew.
TString CommonText(std::span<const FontNames> fonts, TRef<ZvString*> FontNames::*text) {
  TRef<ZvString*> common;
  for (const FontNames& font : fonts)
    common = !common || QkEqual(common.get(), (font.*text).get()) ? font.*text : nullptr;
  return common;
}

Versions FetchFontVersion(QkURLRef url) {
  const TRef<ZvString*> path = FileSystemPathOf(url);
  if (!path) return std::nullopt;
  const std::vector<FontNames> fonts = ReadFontNames(*path, PreferredLanguages());
  const TString name =
      CommonText(fonts, fonts.size() == 1 ? &FontNames::fullName : &FontNames::familyName);
  TVersionData versions;
  versions.shortVersion = versions.longVersion = CommonText(fonts, &FontNames::version);
  versions.copyright = CommonText(fonts, &FontNames::copyright);
  if (name.IsEmpty() && versions.shortVersion.IsEmpty() && versions.copyright.IsEmpty())
    return std::nullopt;
  return versions;
}

// -- The record's copy

Versions FetchVersions(const TFSInfo& record) {
  if (record.IsContainer() && !record.IsPackage() && !record.IsFramework()) return TVersionData();
  // Reading the item would have it downloaded, only to fill a column.
  if (record.IsDatalessNow()) return std::nullopt;

  const TRef<QkURLRef> url = record.QkURL();
  if (record.IsContainer()) return FetchPlistVersion(url.get());
  if (record.IsFontFile()) return FetchFontVersion(url.get());
  Versions versions = record.IsApplication() ? FetchPlistVersion(url.get()) : std::nullopt;
  if (!versions) versions = FetchFlatFileVersion(url.get());
  return versions ? versions : FetchOldStyleVersion(record);
}

TVersionData StoredVersions(const TFSInfo& record) {
  const auto versions = record.Stored(&TFSInfoOverflow::versions);
  return versions ? *versions : TVersionData();
}

void StoreVersions(const TFSInfo& record, TVersionData versions) {
  record.Store(&TFSInfoOverflow::versions,
               std::make_shared<const TVersionData>(std::move(versions)));
}

int32_t GetText(const TFSInfo& record, TString TVersionData::*field, TString& text,
                NodeRequestOptions options) {
  const int32_t status = record.FetchVersionMetaData(options);
  text = StoredVersions(record).*field;
  return status;
}

int32_t AnswerText(const PropertyRead& read, TString TVersionData::*field) {
  TString text;
  const int32_t status = GetText(read.record, field, text, read.options);
  return status ? status : read.Answer(text);
}

// Whether any text differed.
bool TakeVersions(const TFSInfo& record, const TFSInfo& newer, PropertySet& changed) {
  if (!newer.Has(RecordFlag::kVersionsFetched)) return false;
  constexpr std::pair<TString TVersionData::*, Property> kTexts[] = {
      {&TVersionData::shortVersion, prShortVersion},
      {&TVersionData::longVersion, prLongVersion},
      {&TVersionData::systemVersion, prSystemVersion},
      {&TVersionData::copyright, prCopyrightString}};
  const TVersionData ours = StoredVersions(record);
  const TVersionData theirs = StoredVersions(newer);
  bool differs = false;
  for (const auto& [field, code] : kTexts) {
    if (ours.*field == theirs.*field) continue;
    changed.insert(code);
    differs = true;
  }
  if (differs) StoreVersions(record, theirs);
  return differs;
}

}  // namespace

int32_t TFSInfo::FetchVersionMetaData(NodeRequestOptions options) const {
  if (Has(RecordFlag::kVersionsFetched)) return kStatusOK;
  if (!HasAny(options, kFetchSynchronously)) return kStatusPending;
  const Versions versions = FetchVersions(*this);
  if (versions) StoreVersions(*this, *versions);
  Set(RecordFlag::kVersionsFetched);
  return versions ? kStatusOK : kStatusPending;
}

int32_t TFSInfo::GetShortVersion(TString& version, NodeRequestOptions options) const {
  return GetText(*this, &TVersionData::shortVersion, version, options);
}

int32_t TFSInfo::GetLongVersion(TString& version, NodeRequestOptions options) const {
  return GetText(*this, &TVersionData::longVersion, version, options);
}

int32_t TFSInfo::GetSystemVersion(TString& version, NodeRequestOptions options) const {
  return GetText(*this, &TVersionData::systemVersion, version, options);
}

int32_t TFSInfo::GetCopyrightString(TString& text, NodeRequestOptions options) const {
  return GetText(*this, &TVersionData::copyright, text, options);
}

bool TFSInfo::SynchronizeVersions(const TFSInfo& newer, PropertySet& changed) {
  return Has(RecordFlag::kVersionsFetched) && TakeVersions(*this, newer, changed);
}

void TFSInfo::SynchronizeVersionsForce(const TFSInfo& newer, PropertySet& changed) {
  TakeVersions(*this, newer, changed);
  Set(RecordFlag::kVersionsFetched);
}

// -- Properties

int32_t PropertyFunctions::GetShortVersion(const PropertyRead& read) {
  return AnswerText(read, &TVersionData::shortVersion);
}

int32_t PropertyFunctions::GetLongVersion(const PropertyRead& read) {
  return AnswerText(read, &TVersionData::longVersion);
}

int32_t PropertyFunctions::GetSystemVersion(const PropertyRead& read) {
  return AnswerText(read, &TVersionData::systemVersion);
}

int32_t PropertyFunctions::GetCopyrightString(const PropertyRead& read) {
  return AnswerText(read, &TVersionData::copyright);
}
