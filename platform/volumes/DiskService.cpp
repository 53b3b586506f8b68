/*
 * Carries out disk requests by calling udisks2 over the system bus. A device name is first looked
 * up as a bus object, a block device or the drive behind it, and one method is then called on that
 * object. A lookup that fails yields an empty path, which travels on to Ask and becomes kEPERM
 * there, so the public functions need no checks of their own.
 */
#include "platform/volumes/DiskService.h"

#include "platform/ipc/SystemBus.h"

namespace DiskService {
namespace {

constexpr const char* kService = "org.freedesktop.UDisks2";
// The first call may have to start the service, which then looks at every disk.
constexpr std::chrono::seconds kLimitOfQuestions{25};

// The objects are empty when the service has none.
std::string BlockObject(SystemBus& bus, const std::string& device) {
  const std::string path = "/dev/" + device;
  // The 1 counts the entries of the first dictionary: a key, the type of its value, and the value.
  // The 0 makes the second one empty.
  const SystemBus::Reply reply =
      bus.call({kService, "/org/freedesktop/UDisks2/Manager", "org.freedesktop.UDisks2.Manager",
                "ResolveDevice"},
               kLimitOfQuestions, "a{sv}a{sv}", 1, "path", "s", path.c_str(), /*options=*/0);
  const char* object = nullptr;
  return reply.read("ao", 1, &object) ? object : "";
}

std::string DriveObject(SystemBus& bus, const std::string& disk) {
  const std::string block = BlockObject(bus, disk);
  if (block.empty()) return "";
  const SystemBus::Reply reply =
      bus.call({kService, block.c_str(), "org.freedesktop.DBus.Properties", "Get"},
               kLimitOfQuestions, "ss", "org.freedesktop.UDisks2.Block", "Drive");
  const char* object = nullptr;
  // udisks2 gives "/" for a block device without a drive. It counts as no object, so that Ask does
  // not send a request to the root path.
  return reply.read("v", "o", &object) && std::string_view(object) != "/" ? object : "";
}

ErrorNumber ErrorNumberOf(const std::string& error) {
  const std::string own = "org.freedesktop.UDisks2.Error.";
  // The prefix also covers longer names such as NotAuthorizedDismissed. An error from outside
  // udisks2, as when the bus finds no service, lands here too.
  if (!error.starts_with(own) || error.starts_with(own + "NotAuthorized")) return kEPERM;
  return error == own + "DeviceBusy" ? kEBUSY : kEIO;
}

// No option is given, so nothing is forced.
ErrorNumber Ask(SystemBus& bus, const std::string& object, const char* interface,
                const char* method) {
  if (object.empty()) return kEPERM;
  const SystemBus::Reply reply = bus.call({kService, object.c_str(), interface, method},
                                          SystemBus::kNoLimit, "a{sv}", /*options=*/0);
  return reply ? kNoError : ErrorNumberOf(reply.error());
}

}  // namespace

ErrorNumber Unmount(const std::string& device) {
  SystemBus bus;
  return Ask(bus, BlockObject(bus, device), "org.freedesktop.UDisks2.Filesystem", "Unmount");
}

ErrorNumber DetachImage(const std::string& disk) {
  SystemBus bus;
  return Ask(bus, BlockObject(bus, disk), "org.freedesktop.UDisks2.Loop", "Delete");
}

ErrorNumber EjectMedium(const std::string& disk) {
  SystemBus bus;
  return Ask(bus, DriveObject(bus, disk), "org.freedesktop.UDisks2.Drive", "Eject");
}

ErrorNumber PowerOff(const std::string& disk) {
  SystemBus bus;
  return Ask(bus, DriveObject(bus, disk), "org.freedesktop.UDisks2.Drive", "PowerOff");
}

}  // namespace DiskService
