// A connection to the system's D-Bus, over which the machine's services are asked.
//
// Belongs to one thread. Every call waits for its answer. Without a bus, every call fails.
#pragma once

#include <chrono>
#include <memory>
#include <string>

struct sd_bus;
struct sd_bus_message;

class SystemBus {
  struct Release {
    void operator()(sd_bus* bus) const;
    void operator()(sd_bus_message* message) const;
  };

 public:
  struct Method {
    const char* service;
    const char* object;
    const char* interface;
    const char* name;
  };

  class Reply {
   public:
    explicit operator bool() const { return fMessage != nullptr; }
    // The D-Bus name of the error, if the call failed with one.
    const std::string& error() const { return fError; }
    // As sd_bus_message_read. Strings and descriptors belong to the reply.
    bool read(const char* types, ...) const;

   private:
    friend class SystemBus;
    std::unique_ptr<sd_bus_message, Release> fMessage;
    std::string fError;
  };

  static constexpr std::chrono::microseconds kNoLimit = std::chrono::microseconds::max();

  SystemBus();

  // The arguments are given as to sd_bus_message_append.
  Reply call(const Method& method, std::chrono::microseconds limit, const char* types, ...);

 private:
  std::unique_ptr<sd_bus, Release> fBus;
};
