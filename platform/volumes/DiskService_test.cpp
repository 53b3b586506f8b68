// Unmounting and ejecting as an ordinary user, against a stand-in for udisks2: the real one would
// bring udev and polkit to every machine that runs the tests.
#include "platform/volumes/DiskService.h"

#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>

#include <mutex>

#include "platform/volumes/Disks.h"
#include "platform/volumes/Mounts.h"
#include "platform/volumes/Unmount.h"
#include "tests/PartitionedDisk.h"
#include "tests/PrivateBus.h"
#include "tests/VolumeNotices.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Answers as udisks 2.9 does. Every disk has a drive, which does nothing.
class StandInService {
 public:
  // From now on it does nothing, and answers with this error; with success if that is empty.
  void OnlyAnswer(std::string error) {
    const std::lock_guard guard(fLock);
    // Unset, the service does the work. Set but empty, it reports success without doing any.
    fAnswer = std::move(error);
  }
  void BeforeAnswering(std::function<void()> work) {
    const std::lock_guard guard(fLock);
    fBeforeAnswering = std::move(work);
  }
  void Stop() { fBus.Stop(); }
  // Since the last call: "Filesystem.Unmount".
  std::vector<std::string> Requests() {
    const std::lock_guard guard(fLock);
    return std::exchange(fRequests, {});
  }

 private:
  int Answer(sd_bus_message* call) {
    const std::lock_guard guard(fLock);
    const std::string object = sd_bus_message_get_path(call);
    // The last part of the object's path is the device: "/blocks/dev/sdb" gives "sdb".
    const std::string name = object.substr(object.rfind('/') + 1);
    const char *key, *value;
    // The device's path is appended as it came, so "/dev/sdb" becomes the object
    // "/blocks/dev/sdb".
    if (sd_bus_message_is_method_call(call, "org.freedesktop.UDisks2.Manager", "ResolveDevice") &&
        sd_bus_message_read(call, "a{sv}a{sv}", 1, &key, "s", &value, 0) > 0)
      return sd_bus_reply_method_return(call, "ao", 1, (std::string("/blocks") + value).c_str());
    if (sd_bus_message_is_method_call(call, "org.freedesktop.DBus.Properties", "Get"))
      return sd_bus_reply_method_return(call, "v", "o", ("/drives/" + name).c_str());

    const std::string interface = sd_bus_message_get_interface(call);
    // "org.freedesktop.UDisks2.Filesystem" and "Unmount" become "Filesystem.Unmount".
    const std::string request =
        interface.substr(interface.rfind('.') + 1) + "." + sd_bus_message_get_member(call);
    // A Drive request has to reach a drive object and any other request a block object. The
    // options have to read as an empty dictionary. Otherwise the call is left unhandled and
    // unrecorded.
    if (request.starts_with("Drive.") != object.starts_with("/drives/") ||
        sd_bus_message_read(call, "a{sv}", 0) < 0)
      return 0;
    // Recorded before the outcome is known, so a request that gets an error is listed too.
    fRequests.push_back(request);
    const std::string error = fAnswer ? *fAnswer : Do(request, "/dev/" + name);
    // Runs after the work and before the caller hears of it. fLock is still held, so work that
    // called a method of this class that locks would wait forever.
    if (fBeforeAnswering) fBeforeAnswering();
    if (error.empty()) return sd_bus_reply_method_return(call, "");
    return sd_bus_reply_method_errorf(call, ("org.freedesktop.UDisks2.Error." + error).c_str(),
                                      "No");
  }

  // Returns the last part of an error name, or an empty text for success. Requests to a drive end
  // at the last line and change nothing.
  static std::string Do(const std::string& request, const std::string& device) {
    if (request == "Filesystem.Unmount")
      return MountedVolume::Run("umount " + device) ? "" : "DeviceBusy";
    if (request == "Loop.Delete") return MountedVolume::Run("losetup -d " + device) ? "" : "Failed";
    return "";
  }

  std::mutex fLock;
  std::optional<std::string> fAnswer;      // guarded by fLock
  std::vector<std::string> fRequests;      // guarded by fLock
  std::function<void()> fBeforeAnswering;  // guarded by fLock
  // Declared last, so it is built after the lock and the fields that Answer uses, and destroyed
  // before them.
  PrivateBus fBus{[this](sd_bus_message* call) { return Answer(call); }};
};

// Runs the code as an ordinary user while the mounts are real and the service acts as root.
// Preparing mounts and switching users both need root, and without an attachable disk the tests
// are skipped.
class DiskServiceAsRoot : public testing::Test {
 protected:
  void SetUp() override {
    if (!fDisk.IsMounted()) GTEST_SKIP() << "no disk can be attached";
    // The ordinary user must be able to pass through the folder to reach the mount points in it.
    ASSERT_EQ(chmod(fDisk.Folder().c_str(), 0755), 0);
  }

  // The system call changes this thread alone, so the service stays root.
  template <class F>
  static ErrorNumber AsUser(F work) {
    // Only the effective user changes. The real and the saved one stay root, which is what permits
    // the way back after the work.
    EXPECT_EQ(syscall(SYS_setresuid, -1, 65534, -1), 0);
    const ErrorNumber error = work();
    EXPECT_EQ(syscall(SYS_setresuid, -1, 0, -1), 0);
    // Linux resets this flag when the effective user changes, so it is set again once the thread
    // is root.
    prctl(PR_SET_DUMPABLE, 1);  // for the leak checker
    return error;
  }
  static ErrorNumber Unmount(const std::string& path, UnmountScope scope) {
    // The volume's number is looked up in the capture, still as root. Only UnmountVolume runs as
    // the user.
    return AsUser([&, volume = VolumeNumberOf(path)] { return UnmountVolume(volume, scope); });
  }
  static bool IsMounted(const std::string& path) {
    // After an unmount the path belongs to the volume around it, whose own path differs, so
    // comparing the paths tells whether the mount is still there.
    return MountTable::current()->volume(VolumeNumberOf(path))->path == path;
  }
  std::string DiskName() const {
    return Disks().of(*MountTable::current()->volume(VolumeNumberOf(fDisk.first))).at(0).name;
  }
  std::string MountAgain(const std::string& path) {
    const std::string other = fDisk.Folder() + "/again";
    EXPECT_TRUE(MountedVolume::Run("mount --mkdir --bind " + path + " " + other));
    return other;
  }

  const PartitionedDisk fDisk;
  StandInService fService;
};

TEST_F(DiskServiceAsRoot, UnmountsTheVolumeThatWasNamed) {
  EXPECT_EQ(Unmount(fDisk.first, UnmountScope::ThisVolume), kNoError);
  EXPECT_FALSE(IsMounted(fDisk.first));
  EXPECT_TRUE(IsMounted(fDisk.second));
}

TEST_F(DiskServiceAsRoot, ADeviceWithTwoMountsLeavesOnlyWithItsWholeDisk) {
  const std::string again = MountAgain(fDisk.first);
  // The service could remove either mount of the device, so it is not even asked. For the whole
  // disk the choice does not matter, as both have to go.
  EXPECT_EQ(Unmount(fDisk.first, UnmountScope::ThisVolume), kEPERM);
  EXPECT_THAT(fService.Requests(), IsEmpty());

  EXPECT_EQ(Unmount(fDisk.second, UnmountScope::WholeDisk), kNoError);
  EXPECT_FALSE(IsMounted(fDisk.first) || IsMounted(fDisk.second) || IsMounted(again));
  EXPECT_EQ(fService.Requests().back(), "Loop.Delete");
}

// Its device may have somebody else's image by then.
TEST_F(DiskServiceAsRoot, AnImageThatLeftWithItsLastVolumeIsNotDetachedAgain) {
  ASSERT_EQ(umount(fDisk.second.c_str()), 0);
  // The first volume still uses the device, so the kernel puts off the detaching until that volume
  // is unmounted.
  ASSERT_TRUE(MountedVolume::Run("losetup -d /dev/" + DiskName()));  // once it is unused
  fService.BeforeAnswering([&] {
    // Holds back the answer until the image is gone, for at most 1000 waits of 10 ms, about ten
    // seconds. UnmountVolume thus goes on only when there is nothing left to detach.
    for (int i = 0; i < 1000 && fDisk.IsAttached(); ++i) usleep(10'000);
  });
  EXPECT_EQ(Unmount(fDisk.first, UnmountScope::WholeDisk), kNoError);
  EXPECT_THAT(fService.Requests(), ElementsAre("Filesystem.Unmount"));
}

TEST_F(DiskServiceAsRoot, AVolumeThatStaysIsAnErrorAndTheObserversHearOfIt) {
  const int16_t number = VolumeNumberOf(fDisk.first);
  VolumeNotices notices(fDisk.first);
  // The last is a service that sees other mounts than this process does.
  for (const auto& [answer, error] : {std::pair{"DeviceBusy", kEBUSY},
                                      {"NotAuthorizedDismissed", kEPERM},
                                      {"Failed", kEIO},
                                      {"", kEPERM}}) {
    fService.OnlyAnswer(answer);
    EXPECT_EQ(Unmount(fDisk.first, UnmountScope::WholeDisk), error) << answer;
    // Each also accepts an empty list, hence the separate check that something was asked. No
    // Loop.Delete may follow a failed unmount.
    EXPECT_THAT(fService.Requests(), AllOf(Not(IsEmpty()), testing::Each("Filesystem.Unmount")));
    EXPECT_THAT(notices.Next(2), ElementsAre(VolumeNotice{kVolumeWillUnmount, number},
                                             VolumeNotice{kVolumeUnmountCancelled, number}));
  }
  // Without a service the lookup of the device fails, which gives the same error as a refusal.
  fService.Stop();
  EXPECT_EQ(Unmount(fDisk.first, UnmountScope::WholeDisk), kEPERM);
}

TEST_F(DiskServiceAsRoot, AMediumIsEjectedAndAnExternalDrivePoweredOff) {
  const std::string name = DiskName();
  // Only the name is real; the other fields are set by hand to choose the case. Requests empties
  // the record, so one case does not see the requests of another.
  const auto requestsFor = [&](const Disk& disk) {
    EXPECT_EQ(AsUser([&] { return EjectDisk(disk); }), kNoError);
    return fService.Requests();
  };
  EXPECT_THAT(requestsFor({.name = name, .isRemovable = true}), ElementsAre("Drive.Eject"));
  EXPECT_THAT(requestsFor({.name = name}), ElementsAre("Drive.PowerOff"));
  // An internal disk that is not removable gets no request, and that still counts as success.
  EXPECT_THAT(requestsFor({.name = name, .isInternal = true}), IsEmpty());
}

}  // namespace
