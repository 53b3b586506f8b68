// Whether a store has changes that its file lacks. Any thread may use a mark.
#pragma once

#include <atomic>
#include <cstdint>

// A client's function that hears true when a mark is set and false when it is cleared, so that it
// knows whether the process may be ended without warning. The calls come on any thread and under no
// lock of a store; each true is matched by one false, but of two threads either may come first.
inline std::atomic<void (*)(bool isDirty)> gInstantOffCallback = nullptr;

class TDirtyMark {
 public:
  // Tells one setting of the mark from the next.
  enum class State : uint64_t {};

  TDirtyMark() = default;
  ~TDirtyMark() { Clear(); }

  bool IsSet() const { return fState & kIsSet; }
  void Set();
  void Clear();

  // A flush notes the state before it looks at the records. What was changed meanwhile keeps the
  // mark.
  State Now() const { return State{fState.load()}; }
  void ClearUnlessSetSince(State state);

 private:
  static constexpr uint64_t kIsSet = 1;

  std::atomic<uint64_t> fState = 0;  // above the mark itself: how often it was set
};
