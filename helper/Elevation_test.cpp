// The helper with real polkit, and users who attack it.
#include <fcntl.h>
#include <grp.h>
#include <sys/prctl.h>

#include <filesystem>
#include <set>

#include "platform/system/ChildProcess.h"
#include "services/HelperContext.h"
#include "tamsket/Operations.h"
#include "tests/DismissingAgent.h"
#include "tests/MountedVolume.h"
#include "tests/Polkit.h"
#include "tests/Processes.h"

using namespace HelperProtocol;

namespace {

constexpr uid_t kUser = 65534;
constexpr uid_t kStranger = 1;
// Nobody but root may change the helper there.
constexpr char kPrograms[] = "/mnt";

class ElevationAsRoot : public testing::Test {
 protected:
  ElevationAsRoot() {
    std::filesystem::permissions(fFolder.Path(), std::filesystem::perms(0755));
    fFolder.MakeFolder("closed");
  }

  void SetUp() override {
    if (!gMountsArePrivate) GTEST_SKIP() << "needs root";
    ASSERT_EQ(mount("memory", kPrograms, "tmpfs", 0, "mode=0755"), 0);
    std::filesystem::copy_file(ProgramPath(kProgram), Program());
  }

  static std::string Program() { return std::string(kPrograms) + "/" + kProgram; }

  void StartPolkit(const std::string& result) {
    std::ifstream file(TAMSKET_POLICY);
    std::string action(std::istreambuf_iterator<char>(file), {});
    const std::string variable = "@program@";
    action.replace(action.find(variable), variable.size(), Program());
    fPolkit.emplace(action, result);
    ASSERT_TRUE(fPolkit->IsRunning());
  }

  static void Become(uid_t user) {
    setgroups(0, nullptr);
    ASSERT_EQ(setresgid(user, user, user) | setresuid(user, user, user), 0);
    prctl(PR_SET_DUMPABLE, 1);
  }

  enum class MayAsk { No, Yes };

  // What the user does with a helper, in a process of its own.
  template <class Context = TVKHelperContext>
  static void AsUser(MayAsk mayAsk,
                     const std::type_identity_t<std::function<void(Context&)>>& steps) {
    const pid_t process = StartProcess([&] {
      Become(kUser);
      SetProgramFolder(kPrograms);
      {
        Context helper;
        EXPECT_EQ(helper.LaunchTamsketHelper(mayAsk == MayAsk::Yes, true), kStatusOK);
        steps(helper);
      }
      _exit(HasFailure());
    });
    EXPECT_EQ(WaitForProcess(process), 0);
  }

  int32_t MakeFolder(TVKHelperContext& helper, const std::string& folder) const {
    TString path;
    return helper.CreateFolder(Text(folder), "new", path);
  }
  int32_t Delete(TVKHelperContext& helper, const std::string& name) const {
    return helper.DeletePath(Text(name), /*deleteLocked=*/false, /*deleteBusy=*/false);
  }
  TString Text(const std::string& name) const {
    return TString(ZvString::withFileName(fFolder.Path(name)));
  }
  uid_t OwnerOf(const std::string& name) const {
    struct stat status = {};
    EXPECT_EQ(lstat(fFolder.Path(name).c_str(), &status), 0) << name;
    return status.st_uid;
  }

  TemporaryFolder fFolder;
  std::optional<Polkit> fPolkit;
};

TEST_F(ElevationAsRoot, WithConsentTheUserWorksInClosedFolders) {
  StartPolkit("YES");
  fFolder.Write("closed/old");
  fFolder.MakeLink("link", "closed");  // of root's
  AsUser(MayAsk::Yes, [this](TVKHelperContext& helper) {
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusOK);
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusExists);
    EXPECT_EQ(Delete(helper, "link/old"), kStatusOK);
  });
  EXPECT_EQ(OwnerOf("closed/new"), kUser);
  EXPECT_FALSE(fFolder.Has("closed/old"));
}

TEST_F(ElevationAsRoot, WithoutConsentTheRefusalStands) {
  StartPolkit("NO");
  AsUser(MayAsk::Yes, [this](TVKHelperContext& helper) {
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusAccessDenied);
  });
}

TEST_F(ElevationAsRoot, NobodyIsAskedUnlessTheClientAllowsIt) {
  StartPolkit("YES");
  AsUser(MayAsk::No, [this](TVKHelperContext& helper) {
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusAccessDenied);
  });
}

TEST_F(ElevationAsRoot, AProgramThatOthersCouldChangeIsNotElevated) {
  StartPolkit("YES");
  std::filesystem::permissions(kPrograms, std::filesystem::perms(0777));
  AsUser(MayAsk::Yes, [this](TVKHelperContext& helper) {
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusAccessDenied);
  });
}

// The helper is the only child of the process that has started it.
pid_t OnlyChild() {
  for (const auto& each : std::filesystem::directory_iterator("/proc")) {
    // "number (name) state parent ..."
    std::ifstream file(each.path() / "stat");
    std::string text;
    std::getline(file, text);
    const std::string parent = " " + std::to_string(getpid()) + " ";
    const size_t end = text.rfind(')');
    if (end != std::string::npos && text.find(parent, end) == end + 3) return std::stoi(text);
  }
  return 0;
}

TEST_F(ElevationAsRoot, ADismissedQuestionCancelsAndIsNotAskedAgain) {
  StartPolkit("AUTH_ADMIN");
  AsUser(MayAsk::Yes, [this](TVKHelperContext& helper) {
    {
      const DismissingAgent agent(OnlyChild());
      ASSERT_TRUE(agent.IsRegistered());
      EXPECT_EQ(MakeFolder(helper, "closed"), kStatusCancelled);
    }
    // Without an agent, a second question would end in a refusal.
    EXPECT_EQ(MakeFolder(helper, "closed"), kStatusCancelled);
  });
}

TEST_F(ElevationAsRoot, AStrangersSymlinkLeadsNowhere) {
  StartPolkit("YES");
  fFolder.Write("closed/item");
  fFolder.MakeFolder("shared");
  const std::string link = fFolder.MakeLink("shared/link", fFolder.Path("closed"));
  ASSERT_EQ(lchown(link.c_str(), kStranger, kStranger), 0);
  // Of root's, but the stranger may have moved it there.
  fFolder.MakeFolder("strangers");
  fFolder.MakeLink("strangers/moved", fFolder.Path("closed"));
  ASSERT_EQ(chown(fFolder.Path("strangers").c_str(), kStranger, kStranger), 0);
  AsUser(MayAsk::Yes, [this](TVKHelperContext& helper) {
    EXPECT_EQ(Delete(helper, "shared/link/item"), kStatusAccessDenied);
    EXPECT_EQ(Delete(helper, "strangers/moved/item"), kStatusAccessDenied);
  });
  EXPECT_TRUE(fFolder.Has("closed/item"));
}

// A disk may name root as the owner of whatever its maker has put there.
TEST_F(ElevationAsRoot, AForeignDisksSymlinkLeadsNowhere) {
  StartPolkit("YES");
  fFolder.Write("closed/item");
  const MountedVolume disk("mkfs.ext4 -q", "nosuid", 4 << 20);
  ASSERT_TRUE(disk.IsMounted());
  std::filesystem::create_symlink(fFolder.Path("closed"), disk.Path("link"));
  AsUser(MayAsk::Yes, [&](TVKHelperContext& helper) {
    const TString item = TString(ZvString::withFileName(disk.Path("link/item")));
    EXPECT_EQ(helper.DeletePath(item, /*deleteLocked=*/false, /*deleteBusy=*/false),
              kStatusAccessDenied);
  });
  EXPECT_TRUE(fFolder.Has("closed/item"));
}

// Exchanges a folder of the stranger's with a symlink to "closed", again and again.
class Swapping {
 public:
  Swapping(const std::string& folder, const std::string& link)
      : fProcess(StartProcess([&] {
          if (setresuid(kStranger, kStranger, kStranger) != 0) return;
          while (true) renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE);
        })) {}
  ~Swapping() {
    kill(fProcess, SIGKILL);
    WaitForProcess(fProcess);
  }

 private:
  const pid_t fProcess;
};

// Answers the helper's questions.
class AnsweringContext : public TVKHelperContext {
 public:
  ~AnsweringContext() override { Quit(); }

  enum class Answer { Skip, Cancel };
  Answer answer = Answer::Skip;
  std::vector<std::string> questions;  // about these paths

  int32_t DeleteAsking(const std::string& item) {
    return SendMessageAndWait(ElevatedRequest(kDeleteItem.request)
                                  .set(kSourcePath, item)
                                  .set(kReportProgress, true)
                                  .set(kMergeResolution, kResolutionNone));
  }
  // Requests that take long are answered like the others when somebody waits.
  void Change(const std::string& folder) {
    SendMessageWithReplySync(ElevatedRequest(kSetChildPermissions.request)
                                 .set(kSourcePath, folder)
                                 .set(kRequestedOperation, 3)
                                 .set(kMode, 0777));
  }
  void Copy(const std::string& item, const std::string& folder, const std::string& name) {
    SendMessageWithReplySync(ElevatedRequest(kRunCopyMove.request)
                                 .set(kSourcePath, item)
                                 .set(kDestinationPath, folder)
                                 .set(kTargetName, name)
                                 .set(kRequestedOperation, kOperationCopy));
  }

 protected:
  void HandleMsgFromHelper(const VrelMessage& message) override {
    if (!message.isQuestion()) return TVKHelperContext::HandleMsgFromHelper(message);
    questions.push_back(message.get(kErrorPath));
    if (answer == Answer::Cancel) return CancelHelper();
    TVKHelperContext::Answer(message.reply().set(kResolution, kResolutionSkip));
  }
};

TEST_F(ElevationAsRoot, QuestionsAnswersAndCommandsPassBetweenTheClientAndRoot) {
  StartPolkit("YES");
  fFolder.MakeFolder("closed/tree");
  const std::ifstream open(fFolder.Write("closed/tree/open"));
  AsUser<AnsweringContext>(MayAsk::Yes, [this](AnsweringContext& helper) {
    const std::string tree = fFolder.Path("closed/tree");
    EXPECT_EQ(helper.DeleteAsking(tree), kStatusNotDeleted);
    helper.answer = AnsweringContext::Answer::Cancel;
    EXPECT_EQ(helper.DeleteAsking(tree), kStatusCancelled);
    EXPECT_THAT(helper.questions, testing::Each(tree + "/open"));
    EXPECT_EQ(helper.questions.size(), 2u);
  });
}

TEST_F(ElevationAsRoot, APlaceholderInAClosedFolderBecomesTheCopyOrGoesWhileItIsEmpty) {
  StartPolkit("YES");
  for (const char* each : {"copied", "unused", "saved"}) fFolder.MakeFolder(each);
  fFolder.Write("copied/file");
  AsUser<AnsweringContext>(MayAsk::Yes, [this](AnsweringContext& helper) {
    const auto place = [&](const std::string& name) {
      return helper.SendMessageWithReplySync(helper.ElevatedRequest(kChildCreateLock.request)
                                                 .set(kSourcePath, fFolder.Path(name))
                                                 .set(kParentPath, fFolder.Path("closed"))
                                                 .set(kNewName, name));
    };
    for (const char* each : {"copied", "unused", "saved"}) EXPECT_EQ(place(each), kStatusOK);
    EXPECT_EQ(helper.SendMessageWithReplySync(helper.ElevatedRequest(kRunCopyMove.request)
                                                  .set(kSourcePath, fFolder.Path("copied"))
                                                  .set(kDestinationPath, fFolder.Path("closed"))
                                                  .set(kRequestedOperation, kOperationCopy)),
              kStatusOK);
    fFolder.Write("closed/saved/new");
    EXPECT_NE(Delete(helper, "closed/saved"), kStatusOK);
    EXPECT_EQ(Delete(helper, "closed/unused"), kStatusOK);
  });
  EXPECT_TRUE(fFolder.Has("closed/copied/file"));
  EXPECT_FALSE(fFolder.Has("closed/unused"));
  EXPECT_TRUE(fFolder.Has("closed/saved/new"));
}

// What a folder holds, with all permissions.
std::set<std::string> Contents(const std::string& folder) {
  std::set<std::string> contents;
  for (const auto& each : std::filesystem::recursive_directory_iterator(folder))
    contents.insert(each.path().native() + " " +
                    std::to_string(static_cast<int>(each.symlink_status().permissions())));
  return contents;
}

TEST_F(ElevationAsRoot, NoSwapOfFoldersForSymlinksReachesAClosedTree) {
  StartPolkit("YES");
  for (const std::string folder : {"closed", "shared/folder"}) {
    for (const char* each : {"/changed", "/deleted"}) {
      fFolder.MakeFolder(folder + each);
      fFolder.Write(folder + each + "/file", folder);
      // Else the user's own helper would copy it.
      ASSERT_EQ(chmod(fFolder.Path(folder + each).c_str(), 0700), 0);
    }
  }
  fFolder.MakeLink("shared/link", fFolder.Path("closed"));
  for (const char* each : {"shared", "shared/folder", "shared/link"})
    ASSERT_EQ(lchown(fFolder.Path(each).c_str(), kStranger, kStranger), 0);
  ASSERT_EQ(chmod(fFolder.Path("closed").c_str(), 0700), 0);
  fFolder.MakeFolder("copies");
  const std::set<std::string> before = Contents(fFolder.Path("closed"));
  {
    const Swapping swapping(fFolder.Path("shared/folder"), fFolder.Path("shared/link"));
    AsUser<AnsweringContext>(MayAsk::Yes, [this](AnsweringContext& helper) {
      for (int i = 0; i < Runs(200); ++i) {
        MakeFolder(helper, "shared/folder");
        Delete(helper, "shared/folder/new");
        Delete(helper, "shared/folder/deleted");
        helper.Change(fFolder.Path("shared/folder/changed"));
        helper.Copy(fFolder.Path("shared/folder/changed"), fFolder.Path("copies"),
                    std::to_string(i));
      }
    });
  }
  EXPECT_EQ(Contents(fFolder.Path("closed")), before);
  int copies = 0;
  for (const auto& each : std::filesystem::directory_iterator(fFolder.Path("copies"))) {
    const std::string name = "copies/" + each.path().filename().native() + "/file";
    if (!fFolder.Has(name)) continue;
    EXPECT_EQ(fFolder.Read(name), "shared/folder");
    ++copies;
  }
  EXPECT_GT(copies, 0);
}

}  // namespace
