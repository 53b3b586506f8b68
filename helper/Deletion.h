// Deletes items while the client hears how far that is, and is asked about each that has to stay.
//
// What the user has no right to delete is passed over when the elevated copy gets the same request
// next: then only what stays there as well is asked about.
#pragma once

#include "fsaccess/items/ItemRemover.h"
#include "fsaccess/items/RemovalObserver.h"
#include "helper/Job.h"

// What one kind of deletion is reported and asked with.
struct DeletionMessages {
  const char* progress;
  VrelKey<int64_t> visibleItems;
  const char* question;
  bool (*goesOn)(int64_t answer);
};

class TDeletion final : private RemovalObserver {
 public:
  enum class Commands : uint8_t { Obeyed, Ignored };

  // Without messages the client neither hears nor is asked anything.
  explicit TDeletion(TJob& job, const DeletionMessages* messages,
                     Commands commands = Commands::Obeyed)
      : fJob(job), fMessages(messages), fCommands(commands) {}
  ~TDeletion() override;

  // Deletes an item with all that it holds. The client knows it by its path. False when the client
  // wants no more deleted.
  bool Delete(const Files::Place& place, const std::string& path, ItemRemover::Options options);

  // Of all together: -128, or why something has stayed. -8081 when the client knows that already.
  int32_t Status() const;

 private:
  bool IsCancelled() override;
  void Removed(const std::string& name, bool isInSight) override;
  bool GoesOnAfter(const Files::Place& item, const std::string& path, ErrorNumber reason) override;
  void Report();

  TJob& fJob;
  const DeletionMessages* const fMessages;
  const Commands fCommands;
  std::string fPath;        // of the item that is being deleted
  std::string fUnreported;  // the last item that is gone
  uint32_t fLastReport = 0;
  bool fIsStopped = false;
  bool fWasAsked = false;
  int32_t fFailure = kStatusOK;  // the first that the client was not asked about, or a refusal
};
