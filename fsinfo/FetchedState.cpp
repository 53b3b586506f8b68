#include "fsinfo/FetchedState.h"

#include <charconv>

#include "foundation/PathName.h"
#include "fsaccess/items/URLInfo.h"

using enum RecordFlag;

namespace {

constexpr std::pair<ResourceFlag, RecordFlag> kFlagsOfResource[] = {
    {kResourceIsRegularFile, kRegularFile},
    {kResourceIsDirectory, kContainer},
    {kResourceIsSymbolicLink, kSymlink},
    {kResourceIsVolume, kVolumeRoot},
    {kResourceIsPackage, kPackage},
    {kResourceIsSystemImmutable, kSystemLocked},
    {kResourceIsUserImmutable, kUserLocked},
    {kResourceHasHiddenExtension, kExtensionHidden},
    {kResourceIsApplication, kApplication},
    {kResourceIsCompressed, kCompressed},
    {kResourceCanSetHiddenExtension, kCanHideExtension},
    {kResourceIsReadable, kReadable},
    {kResourceIsWritable, kWritable},
    {kResourceIsExecutable, kSearchable},
    {kResourceIsMountTrigger, kMountTrigger},
};

constexpr uint32_t kAliasOfApplication = "fapa"_4cc;
constexpr uint32_t kAliasOfPackage = "fpka"_4cc;
constexpr uint32_t kCreatorThatTellsProgress = "KVRN"_4cc;

TString DisplayNameOf(const TString& name, bool isExtensionHidden) {
  if (isExtensionHidden && !TQkURLInfo::ShowAllExtensions())
    return ColonsToSlashes(name.SubString(0, name.Length() - FileSuffix(name).Length()));
  return name.IndexOf(u':') >= 0 ? ColonsToSlashes(name) : TString();
}

}  // namespace

FetchedState::FetchedState(const _QkURLFilePropertyValues& values, uint32_t resourceFlags,
                           bool isQueryHit)
    : name(values.name) {
  for (const auto& [resourceFlag, flag] : kFlagsOfResource)
    Decide(flag, resourceFlags & resourceFlag);
  Decide(kNeverFetched, false);
  Decide(kVisible, isQueryHit || !(resourceFlags & kResourceIsHidden));
  Decide(kAlias, resourceFlags & (kResourceIsAliasFile | kResourceIsSymbolicLink));
  Decide(kHardLinked, values.linkCount >= 2);
  if (!flags.Has(kContainer)) Decide(kSizesKnown, true);
  // A symlink counts as leading to a folder until somebody follows it.
  if (flags.Has(kSymlink)) Decide(kTargetIsContainer | kTargetUnknown, true);

  displayName = DisplayNameOf(name, flags.Has(kExtensionHidden));
  if (isQueryHit) return;

  if (!flags.Has(kContainer)) {
    type = WayfenType(values.wayfenInfo);
    creator = WayfenCreator(values.wayfenInfo);
  }
  if (flags.Has(kAlias) && !flags.Has(kSymlink)) {
    Decide(kPackage, type == kAliasOfApplication || type == kAliasOfPackage);
    Decide(kApplication, type == kAliasOfApplication);
  }
  if (type == TQkURLInfo::kLockFileType)
    Decide(kShowsProgress, creator == kCreatorThatTellsProgress);
}

double FractionOf(std::string_view text) {
  // Unlike strtod, this takes a point in every locale.
  double fraction = 0;
  std::from_chars(text.data(), text.data() + text.size(), fraction);
  return fraction;
}
