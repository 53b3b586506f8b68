#include "platform/ipc/SystemBus.h"

#include <systemd/sd-bus.h>

#include <cstdarg>

void SystemBus::Release::operator()(sd_bus* bus) const {
  sd_bus_close_unref(bus);
}

void SystemBus::Release::operator()(sd_bus_message* message) const {
  sd_bus_message_unref(message);
}

bool SystemBus::Reply::read(const char* types, ...) const {
  if (!fMessage) return false;
  va_list results;
  va_start(results, types);
  const int outcome = sd_bus_message_readv(fMessage.get(), types, results);
  va_end(results);
  return outcome > 0;
}

SystemBus::SystemBus() {
  sd_bus* bus = nullptr;
  if (sd_bus_open_system(&bus) >= 0) fBus.reset(bus);
}

SystemBus::Reply SystemBus::call(const Method& method, std::chrono::microseconds limit,
                                 const char* types, ...) {
  Reply reply;
  if (!fBus) return reply;
  sd_bus_set_method_call_timeout(
      fBus.get(), limit == kNoLimit ? UINT64_MAX : static_cast<uint64_t>(limit.count()));

  sd_bus_error error = {};
  sd_bus_message* message = nullptr;
  va_list arguments;
  va_start(arguments, types);
  sd_bus_call_methodv(fBus.get(), method.service, method.object, method.interface, method.name,
                      &error, &message, types, arguments);
  va_end(arguments);

  reply.fMessage.reset(message);
  if (error.name) reply.fError = error.name;
  sd_bus_error_free(&error);
  return reply;
}
