#include "platform/system/Class.h"

#include <algorithm>
#include <array>

#include "platform/items/URL.h"
#include "platform/objects/Error.h"
#include "platform/objects/PersonNameComponents.h"
#include "platform/objects/Values.h"

namespace {

template <class T>
constexpr ZvClass Class(std::string_view name) {
  return {name, [](QkTypeRef object) { return dynamic_cast<const T*>(object) != nullptr; }};
}

constexpr std::array kClasses = {
    Class<ZvArray>("ZvArray"),   Class<ZvData>("ZvData"),
    Class<ZvDate>("ZvDate"),     Class<ZvDictionary>("ZvDictionary"),
    Class<ZvError>("ZvError"),   Class<ZvNull>("ZvNull"),
    Class<ZvNumber>("ZvNumber"), Class<ZvPersonNameComponents>("ZvPersonNameComponents"),
    Class<ZvSet>("ZvSet"),       Class<ZvString>("ZvString"),
    Class<ZvURL>("ZvURL"),
};

}  // namespace

const ZvClass* ZvClassFromString(std::string_view name) {
  const auto found = std::find_if(kClasses.begin(), kClasses.end(),
                                  [&](const ZvClass& known) { return known.name == name; });
  return found == kClasses.end() ? nullptr : &*found;
}
