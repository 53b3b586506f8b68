/*
 * Finds a class by its name and gives a pointer to its entry, which can test whether an object
 * belongs to it. Two constant tables hold the entries: one for classes that are always there, the
 * other for classes that depend on a registered source. A lookup goes through the second table
 * first and asks the source of a matching entry. The pointers lead into the tables, so they stay
 * valid and nobody has to release them.
 */
#include "platform/system/Class.h"

#include <algorithm>
#include <array>

#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/PersonNameComponents.h"
#include "platform/objects/Values.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/Collaboration.h"
#include "platform/sources/ItemManager.h"
#include "platform/sources/MediaDevice.h"
#include "platform/sources/ProviderValues.h"
#include "platform/sources/Registration.h"

namespace {

template <class T>
constexpr ZvClass Class(std::string_view name) {
  // The lambda captures nothing and so converts to the plain function pointer of ZvClass. The cast
  // also accepts subclasses, and it gives null for a null object, which therefore is of no class.
  return {name, [](QkTypeRef object) { return dynamic_cast<const T*>(object) != nullptr; }};
}

constexpr std::array kClasses = {
    Class<ZvArray>("ZvArray"),
    Class<ZvData>("ZvData"),
    Class<ZvDate>("ZvDate"),
    Class<ZvDictionary>("ZvDictionary"),
    Class<ZvError>("ZvError"),
    Class<ZvNull>("ZvNull"),
    Class<ZvNumber>("ZvNumber"),
    Class<ZvPersonNameComponents>("ZvPersonNameComponents"),
    Class<ZvSet>("ZvSet"),
    Class<ZvString>("ZvString"),
    Class<ZvURL>("ZvURL"),
    Class<YBTag>("YBTag"),
    Class<YBSandboxingURLWrapper>("YBSandboxingURLWrapper"),
};

// A class that only passes calls on has no objects.
constexpr ZvClass Service(std::string_view name) {
  return {name, [](QkTypeRef) { return false; }};
}

// The source is a member pointer given as a template argument, so each source gets a function of
// its own without parameters, as `isPresent` needs.
template <auto source>
bool IsRegistered() {
  return RegisteredSources().*source != nullptr;
}

// These are functions, not answers: no source is asked before a lookup calls one.
constexpr auto kWithProviders = IsRegistered<&tamsket::Sources::fileProviders>;
constexpr auto kWithCloudDrive = IsRegistered<&tamsket::Sources::cloudDrive>;
constexpr auto kWithDevices = IsRegistered<&tamsket::Sources::mediaDevices>;
constexpr auto kWithCollaboration = IsRegistered<&tamsket::Sources::collaboration>;
constexpr auto kWithRules = IsRegistered<&tamsket::Sources::applicationRules>;

// These are there exactly when their source is.
// LATER(observers): HvlApplicationPolicyMonitor, which passes on the Watch of IApplicationRules.
// LATER(searches): KwCoreGlimmarkUtilities, whose lists of keys are empty.
struct ClassOfSource {
  ZvClass known;
  bool (*isPresent)();
};
constexpr auto kClassesOfSources = std::to_array<ClassOfSource>({
    {Class<YBProviderDomain>("YBProviderDomain"), kWithProviders},
    {Class<YBItem>("YBItem"), kWithProviders},
    {Class<YBItemDecoration>("YBItemDecoration"), kWithProviders},
    {Class<YBItemCollection>("YBItemCollection"), kWithProviders},
    {Class<YBExtensionCollection>("YBExtensionCollection"), kWithProviders},
    {Service("YBItemManager"), kWithProviders},
    {Class<QXContainer>("QXContainer"), kWithCloudDrive},
    {Class<QXAccountDescriptor>("QXAccountDescriptor"), kWithCloudDrive},
    {Class<DruvDevice>("DruvDevice"), kWithDevices},
    {Class<YqCollaborationHighlight>("YqCollaborationHighlight"), kWithCollaboration},
    {Service("YqHighlightCenter"), kWithCollaboration},
    {Class<FyDocumentAttributes>("FyDocumentAttributes"), kWithCollaboration},
    {Service("FyDocumentWorkflows"), kWithCollaboration},
    {Service("OSQuorvaneClient"), kWithRules},
});

}  // namespace

const ZvClass* ZvClassFromString(std::string_view name) {
  for (const auto& [known, isPresent] : kClassesOfSources) {
    // A match ends the search, even when its source is absent. "ZvString" matches nothing here, so
    // it asks no source. `known` is a reference into the table, so its address outlives the loop.
    if (known.name == name) return isPresent() ? &known : nullptr;
  }
  const auto found = std::find_if(kClasses.begin(), kClasses.end(),
                                  [&](const ZvClass& known) { return known.name == name; });
  return found == kClasses.end() ? nullptr : &*found;
}
