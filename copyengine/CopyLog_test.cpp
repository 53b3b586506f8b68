// What the log of the machine tells of copies.
#include "copyengine/CopyTest.h"
#include "foundation/Log.h"
#include "tests/LogRecorder.h"

namespace {

using testing::Contains;
using testing::HasSubstr;

// The log is switched on for each test and off again after it, so that other tests run without it.
class CopyLogTest : public CopyTest {
 protected:
  void SetUp() override {
    SetLogWithVantlog(true);
    Folder("to");
  }
  void TearDown() override { SetLogWithVantlog(false); }
};

TEST_F(CopyLogTest, TheLogTellsWhichWayOfCopyingFailed) {
  File("from/file", "text");
  File("gone");
  // Made while the file still exists and used after its removal, so both linking and moving it
  // fail with -43.
  const Ptr gone = Item("gone");
  std::filesystem::remove(At("gone"));
  const struct {
    _PreProcOperationKind kind;
    const char* text;
  } cases[] = {{kPreProcLink, "Failed link. status=-43"},
               {kPreProcMove, "Failed client move. status=-43"}};
  for (const auto& [kind, text] : cases) {
    resolve = [&, kind = kind](const std::string&, QkURLRef* url, QkURLRef*) {
      *url = gone->CreateQkURLRef().detach();
      return kind;
    };
    // A new recorder in each round, so that the lines of one case cannot satisfy the other.
    const LogRecorder log;
    EXPECT_EQ(Copy("from", "to"), kStatusNotFound);
    EXPECT_THAT(log.lines(), Contains(HasSubstr(text)));
  }
}

}  // namespace
