// TVKHelperContext is one connection to the helper program, which does what needs other rights, or
// is better done in a process of its own (HelperProtocol.h).
//
// The program starts with the connection and ends with it. Requests come one after the other, from
// one thread. Meanwhile the program's messages are handled on another, in the order of their
// sending, and any thread may cancel, pause and resume.
#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>

#include "foundation/OptionSets.h"
#include "fsinfo/Helper.h"
#include "platform/ipc/VrelConnection.h"
#include "platform/system/ChildProcess.h"
#include "services/HelperProtocol.h"

// For tests, which put a peer of their own in the program's place (ScriptedHelper.h): gives its
// socket.
inline const std::function<OpenFile()>* gHelperStandIn = nullptr;

class TVKHelperContext : public IHelper {
 public:
  // The prompt is shown when the user is to authenticate; it may be empty.
  explicit TVKHelperContext(OperationOptions options = OperationOptions(), TString prompt = {})
      : fOptions(options), fPrompt(std::move(prompt)) {}
  ~TVKHelperContext() override;
  TVKHelperContext(const TVKHelperContext&) = delete;
  TVKHelperContext& operator=(const TVKHelperContext&) = delete;

  // Does nothing while there is a connection. `authorizeImmediately` lets the helper ask the user
  // for more rights, whatever the requests say.
  int32_t LaunchTamsketHelper(bool authorizeImmediately, bool enableResumableCopies);
  // Ends the program, and waits a few seconds for that. Then no message is handled any more.
  void Quit();

  // -- Commands. Without a connection they are kept for the next one.

  void CancelHelper();
  void PauseHelper();
  void ResumeHelper();

  // -- Requests

  VrelMessage CreateMessageForHelper(const char* name) const;
  // Also adds the prompt.
  void SetNeedsAuthentication(VrelMessage& message, bool needs) const;
  // One that may ask the user for more rights.
  VrelMessage ElevatedRequest(const char* name) const;
  // Both wait for the answer and give its status, or kStatusNoPath for a path that is too long. An
  // answer without a status is as good as a lost one.
  int32_t SendMessageWithReplySync(const VrelMessage& message, VrelMessage* reply = nullptr,
                                   int32_t ifLost = kStatusNoOperation);
  // For a request whose reply is a message of its own (HelperProtocol::Late).
  int32_t SendMessageAndWait(const VrelMessage& message, VrelMessage* reply = nullptr);

  // -- IHelper (HelperRequests.cpp). Each sends one request, and returns a status.

  int32_t Connect() override { return LaunchTamsketHelper(true, true); }
  int32_t ConnectAsUser() override { return LaunchTamsketHelper(false, true); }

  int32_t CreateFolder(const TString& folder, const TString& name, TString& path) override;
  int32_t CreateAlias(const TString& folder, const TString& name, const TString& target,
                      TString& path) override;
  int32_t DeletePath(const TString& path, bool deleteLocked, bool deleteBusy) override;
  int32_t RenamePath(const TString& path, const TString& name, bool setExtensionHidden,
                     bool extensionHidden) override;
  int32_t SetLabel(QkURLRef url, const TString& path, int16_t label) override;
  int32_t SetAppCategories(const TString& path, QkArrayRef categories) override;
  int32_t CreateIconFile(const TString& folder, bool isVolume) override;
  int32_t RemoveIconFile(const TString& folder, const TString& iconFile) override;
  int32_t RepairTrash(const TString& path) override;
  int32_t RemoveTrashItemsOlderThanDate(const TString& trash, QkAbsoluteTime date) override;
  int32_t AbortResumableCopy(const TString& path, bool authenticated) override;
  int32_t SetTags(const TString& path, int16_t label, QkArrayRef encodedTags);
  // Whether the attributes are gone from the item with that identity.
  bool RemoveSharedGlimmarkAttributes(int32_t device, uint64_t fileID, QkArrayRef names);

  // The path under kResultPath.
  static int32_t TakeResultPath(const VrelMessage& reply, TString& path);
  // Whether the program has found no folder at the path, rather than that the path is too long.
  static bool IsGone(int32_t status, const VrelMessage& reply);

  bool IsConnected() const { return GetConnection() != nullptr; }

 protected:
  // What the program reports and asks. The reply to a late request goes to ReplyReceived, and any
  // other message is ignored.
  virtual void HandleMsgFromHelper(const VrelMessage& message);
  void ReplyReceived(const VrelMessage& reply) { EndWaiting(reply); }
  void Answer(const VrelMessage& reply);  // to a question of the program's

 private:
  using Connection = VrelConnection::Ptr;

  ErrorNumber StartProgram(OpenFile& socket);
  void HandleHelperEvent(const VrelMessage* message);
  Connection GetConnection() const;  // null when there is none, or it is lost
  void Command(const char* name);
  void SendPause();
  void EndWaiting(std::optional<VrelMessage> reply);
  int32_t RequestNewItem(const VrelMessage& request, TString& path);

  const OperationOptions fOptions;
  const TString fPrompt;
  std::atomic<bool> fIsCancelled = false;
  std::atomic<bool> fIsPaused = false;
  std::unique_ptr<ChildProcess> fProgram;  // belongs to the thread of the requests

  mutable std::mutex fLock;  // guards all that follows; never held while anything is sent
  std::condition_variable fHasReply;
  Connection fConnection;             // stays until Quit, also when it is lost
  bool fIsWaiting = false;            // for a late reply
  std::optional<VrelMessage> fReply;  // that has come; none when the connection was lost
};
