// One item that a copy makes at its destination.
//
// Until it is finished, it is marked as such (SpecialDates.h) and open to nobody else. One that is
// dropped before is removed again, and what it was to replace is back. A folder that was there
// already is only lent to the copy, and is never removed.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "copyengine/CopiedMetadata.h"
#include "copyengine/Replacement.h"
#include "copyengine/SourceItem.h"

struct CopyRecord;
struct CopyRules;
class MadeItems;

class NewItem {
 public:
  // What becomes of an item that has the name already.
  enum class Existing : uint8_t {
    Refuse,   // EEXIST
    Replace,  // Replacement.h
    Merge,    // a folder goes into it, if it is one
  };
  // The folder's descriptor outlives the item.
  struct Spot {
    int folder = -1;
    std::string name = {};
    Existing existing = Existing::Refuse;
    MadeItems* made = nullptr;  // learns of the item
  };

  NewItem() = default;
  NewItem(NewItem&& other) noexcept { *this = std::move(other); }
  NewItem& operator=(NewItem&& other) noexcept;
  ~NewItem() { Drop(); }

  // -- Making it. After a failure nothing was made.

  ErrorNumber MakeFile(Spot spot);
  enum class Mark { None, Busy };  // a plain folder inside a copy needs none
  ErrorNumber MakeFolder(Spot spot, Mark mark);
  // Calls `make` with the place for the item, which it must not replace. For what is whole at once:
  // a link, or an item that is linked or moved there.
  ErrorNumber Make(Spot spot, ItemKind kind,
                   const std::function<ErrorNumber(const Files::Place&)>& make);
  // Takes over a placeholder that the caller has made at the spot, or for `replacement`.
  ErrorNumber Adopt(Spot spot, const FileStatus& placeholder,
                    std::unique_ptr<Replacement> replacement);

  // -- Using it

  int Descriptor() const { return fItem.descriptor(); }
  bool IsLent() const { return fState == State::Lent; }
  const FileStatus& Made() const { return fMade; }  // of a finished item

  // Gives it what its source has beside its data, and lets go of it. After a failure it can only be
  // dropped. `gifts` are those of its folder, and are found out for the first item.
  int32_t Finish(const SourceItem& source, const CopyRules& rules, const CopyRecord& record,
                 std::optional<FolderGifts>& gifts);
  // An unfinished folder stays, with what is in it. It remains marked, if it was.
  void Leave(const SourceItem& source, const CopyRules& rules);
  // Removes it. What others have put into a folder stays, and so does that.
  void Drop();
  // For an item that was moved here, and can neither be finished nor dropped.
  void MoveBackTo(const Files::Place& place);

 private:
  enum class State : uint8_t { None, Made, Lent };

  Files::Place Place() const { return {fSpot.folder, fName}; }
  ErrorNumber Borrow();
  bool IsStillThere() const;

  Spot fSpot;
  std::string fName;  // that it has now: the spot's, or that of a draft
  State fState = State::None;
  OpenFile fItem;
  FileStatus fMade;  // from when it was closed
  std::unique_ptr<Replacement> fReplacement;
};
