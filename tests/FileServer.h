// A FUSE volume whose server can be stopped: whoever asks it something then waits, as for a machine
// that has left the network. It holds one empty folder, "folder", and cannot be written. Needs
// root.
#pragma once

#include <fcntl.h>
#include <linux/fuse.h>
#include <poll.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cerrno>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

// Mounts a FUSE volume and speaks the kernel's protocol on /dev/fuse directly. Resume starts a
// thread in which Serve reads requests one by one and Answer replies to them through Reply and
// Send. Stop ends that thread but leaves the device open, so requests wait in the kernel until
// Resume or the destructor. With kStopped even the opening FUSE_INIT waits. Stop and Resume change
// fThread without a lock, so call them from one thread.
class FileServer {
 public:
  // The type tells the library whether the volume counts as local.
  static constexpr const char* kRemote = "fuse.sshfs";
  static constexpr const char* kLocal = "fuse.anything";
  enum class State { kRunning, kStopped };

  FileServer(std::string path, const char* type, State state = State::kRunning)
      : fPath(std::move(path)) {
    const std::string options = "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(fDevice);
    fIsMounted = mount("server", fPath.c_str(), type, 0, options.c_str()) == 0;
    if (state == State::kRunning) Resume();
  }
  // Who still waits gets an error.
  ~FileServer() {
    Stop();
    // Closing the device ends the connection and so releases the waiters. It comes after Stop
    // because the thread still reads from the descriptor.
    close(fDevice);
    if (fIsMounted) umount2(fPath.c_str(), MNT_DETACH);
  }

  bool IsMounted() const { return fIsMounted; }

  // Assigning an empty jthread asks the old one to stop and joins it; the 10 ms limit of the poll
  // in Serve keeps this short.
  void Stop() { fThread = {}; }
  void Resume() {
    if (fIsMounted) fThread = std::jthread([this](std::stop_token stop) { Serve(stop); });
  }

 private:
  static constexpr uint64_t kFolder = FUSE_ROOT_ID + 1;

  void Serve(const std::stop_token& stop) const {
    std::vector<uint64_t> buffer(FUSE_MIN_READ_BUFFER * 4);
    pollfd device = {.fd = fDevice, .events = POLLIN, .revents = 0};
    while (!stop.stop_requested()) {
      if (poll(&device, 1, /*timeout=*/10) > 0 &&
          read(fDevice, buffer.data(), buffer.size() * sizeof buffer[0]) > 0)
        Answer(*reinterpret_cast<const fuse_in_header*>(buffer.data()));
    }
  }

  // No answer may be cached, so that every question reaches the server.
  void Answer(const fuse_in_header& request) const {
    const auto* const argument = reinterpret_cast<const char*>(&request + 1);
    switch (request.opcode) {
      case FUSE_INIT: {
        fuse_init_out versions = {};
        versions.major = FUSE_KERNEL_VERSION;
        versions.minor = FUSE_KERNEL_MINOR_VERSION;
        return Reply(request, versions);
      }
      case FUSE_GETATTR: {
        fuse_attr_out status = {};
        status.attr = StatusOf(request.nodeid);
        return Reply(request, status);
      }
      case FUSE_LOOKUP: {
        if (request.nodeid != FUSE_ROOT_ID || std::string_view(argument) != "folder")
          return Send(request, -ENOENT);
        fuse_entry_out entry = {};
        entry.nodeid = kFolder;
        entry.attr = StatusOf(kFolder);
        return Reply(request, entry);
      }
      case FUSE_OPENDIR:
        return Reply(request, fuse_open_out{});
      case FUSE_READDIR: {
        // The one entry gives 1 as the next offset. The kernel then asks again from 1 and gets an
        // empty reply, which ends the listing. "folder" gets the empty reply at once.
        const bool isAtStart = reinterpret_cast<const fuse_read_in*>(argument)->offset == 0;
        return request.nodeid == FUSE_ROOT_ID && isAtStart ? Reply(request, FolderName{})
                                                           : Send(request, 0);
      }
      case FUSE_STATFS:
        return Reply(request, fuse_statfs_out{});
      case FUSE_RELEASEDIR:
        return Send(request, 0);
      case FUSE_FORGET:
      case FUSE_BATCH_FORGET:
        return;
      default:
        return Send(request, -ENOSYS);
    }
  }

  // A fuse_dirent with its name.
  struct FolderName {
    // The layout has to match fuse_dirent: 24 bytes, then the name. The length leaves out the
    // padding, but the name takes 8 bytes, since records are aligned to 8: 32 in all.
    uint64_t inode = kFolder;
    uint64_t next = 1;
    uint32_t length = 6;
    uint32_t type = S_IFDIR >> 12;
    char name[8] = "folder";
  };

  static fuse_attr StatusOf(uint64_t inode) {
    fuse_attr status = {};
    status.ino = inode;
    status.mode = S_IFDIR | 0755;
    status.nlink = 2;
    return status;
  }

  void Reply(const fuse_in_header& request, auto body) const {
    Send(request, 0, {&body, sizeof body});
  }
  void Send(const fuse_in_header& request, int error, iovec body = {}) const {
    // The length includes the header: 16 + 32 = 48 bytes for a FolderName. The kernel matches the
    // reply to its question by `unique`, and takes errors as negative errno values.
    fuse_out_header header = {static_cast<uint32_t>(sizeof header + body.iov_len), error,
                              request.unique};
    const iovec parts[] = {{&header, sizeof header}, body};
    [[maybe_unused]] const ssize_t written = writev(fDevice, parts, 2);
  }

  const std::string fPath;
  // Opened before the constructor's body, which needs its number for the mount options. Without
  // O_NONBLOCK, a request withdrawn between poll and read could leave the thread stuck in read,
  // and Stop with it.
  const int fDevice = open("/dev/fuse", O_RDWR | O_NONBLOCK | O_CLOEXEC);
  bool fIsMounted = false;
  std::jthread fThread;
};
