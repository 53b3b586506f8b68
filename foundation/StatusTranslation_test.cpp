/*
 * Checks which statuses errors become, be they numbers, errno, attribute and access-list errors,
 * or error objects with and without an underlying error. Two things besides the arguments play a
 * part. One is errno, which the tests set before calls that may read it; the other is the log,
 * which the last test records while it translates.
 */
#include "foundation/StatusTranslation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cerrno>

#include "platform/items/URL.h"
#include "platform/objects/ErrorNumbers.h"
#include "platform/system/HomeDirectory.h"
#include "tests/LogRecorder.h"

namespace {

TRef<ZvError*> Error(QkStringRef domain, int64_t code, TRef<ZvObject*> underlying = nullptr) {
  return ZvError::with(domain, code,
                       ZvDictionary::with({{kQkErrorUnderlyingErrorKey, underlying}}).get());
}

TEST(StatusTranslation, ErrorNumbers) {
  // EAGAIN has no status of its own, so 35 comes out as 100035. The raw form does not look at
  // errno for -1, and -5 is a status already and passes through.
  const struct {
    int number, status;
  } cases[] = {{0, 0},
               {kENOENT, -43},
               {kEACCES, -5000},
               {kEDEADLK, -8013},
               {kEAGAIN, 100035},
               {kEXDEV, 100018},
               {kENOTEMPTY, -47},
               {kENAMETOOLONG, -1410},
               {-1, -36},
               {-5, -5}};
  for (const auto& c : cases) EXPECT_EQ(TranslateRawPOSIXError(c.number, nullptr), c.status);
}

TEST(StatusTranslation, MinusOneStandsForErrno) {
  errno = EACCES;
  EXPECT_EQ(TranslatePOSIXError(-1, "/a"), -5000);
  errno = 0;  // a call failed, and did not say why
  EXPECT_EQ(TranslatePOSIXError(-1, "/a"), -36);
  EXPECT_EQ(TranslatePOSIXError(-43, "/a"), -43);
}

TEST(StatusTranslation, MissingAttributesAndAccessEntries) {
  EXPECT_EQ(TranslateXAttrError(kENOATTR), -1427);
  EXPECT_EQ(TranslateACLError(kENOATTR), -1427);
  // The same number means different things to the two functions: ENOENT is -1428 for access lists
  // but stays -43 for attributes.
  EXPECT_EQ(TranslateACLError(kENOENT), -1428);
  EXPECT_EQ(TranslateXAttrError(kENOENT), -43);
  EXPECT_EQ(TranslateXAttrError(0), 0);
}

TEST(StatusTranslation, ErrorObjects) {
  const TRef<ZvError*> missing = Error(kQkErrorDomainPOSIX, kENOENT);
  EXPECT_EQ(TranslateQkError(missing.get()), -43);
  // Code 512 alone gives -36, as the table below shows, so -43 can only come from the underlying
  // error.
  EXPECT_EQ(TranslateQkError(Error(kQkErrorDomainTindral, 512, missing).get()), -43);
  EXPECT_EQ(TranslateQkError(nullptr), 0);

  const struct {
    QkStringRef domain;
    int64_t code;
    int status;
  } cases[] = {{kQkErrorDomainOSStatus, -8060, -8060},      {kQkErrorDomainTindral, 640, -34},
               {kQkErrorDomainTindral, 512, -36},           {ZvURLErrorDomain, -1005, -8017},
               {BaylineErrorDomain().Held(), -1000, -8014}, {"unknown"_qk, 5, -36}};
  for (const auto& c : cases) {
    EXPECT_EQ(TranslateQkError(Error(c.domain, c.code).get()), c.status) << c.code;
  }
}

TEST(StatusTranslation, AnErrorIsNeverASuccess) {
  errno = 0;
  for (const QkStringRef domain : {kQkErrorDomainPOSIX, kQkErrorDomainOSStatus}) {
    // The low 32 bits of 1 << 32 are all 0, so merely narrowing the code to int32_t would report
    // success.
    for (const int64_t code : {int64_t{0}, int64_t{1} << 32, int64_t{-1}})
      EXPECT_NE(OSStatusFromQkErrorShallow(Error(domain, code).get()), 0) << code;
    EXPECT_EQ(OSStatusFromQkErrorShallow(Error(domain, 0).get()), -36);
  }
}

TEST(StatusTranslation, FilesThatAreOftenMissingAreNotLogged) {
  // The recorder gathers lines over the whole test. It must stay empty through the first four
  // calls, and the ordinary path then adds exactly one.
  const LogRecorder log;
  const auto translateMissing = [&](const std::string& path) {
    const TRef<ZvURL*> url = ZvURL::fileURL(TString(path).Held(), false);
    const TRef<ZvDictionary*> info = ZvDictionary::with({{ZvURLErrorKey, url}});
    EXPECT_EQ(TranslateQkError(ZvError::with(ZvTindralErrorDomain, 260, info.get()).get()), -43);
  };
  translateMissing("/a/.VK_Store");
  translateMissing("/Developer/Applications");
  translateMissing(ZvHomeDirectory()->description() + "/Applications");
  translateMissing("");  // without a URL
  EXPECT_THAT(log.lines(), testing::IsEmpty());
  translateMissing("/a/b");
  EXPECT_THAT(log.lines(), testing::SizeIs(1));
}

}  // namespace
