// A copy whose two halves take turns on the test's thread, so that a test knows how far each is.
// For trees of fewer than a hundred items within a volume.
#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "copyengine/BasicOperationReporter.h"
#include "copyengine/CopyReader.h"
#include "copyengine/CopyWriter.h"

class SteppedCopy {
 public:
  // Goes into the folder that has the name there, if any.
  SteppedCopy(const TQkURLInfo::Ptr& source, const TQkURLInfo::Ptr& folder,
              OperationResolution resolution, const CopyRules& rules = {})
      : fQueue(fReporter, rules) {
    auto record = std::make_unique<CopyRecord>();
    record->source = source;
    record->destination = folder;
    record->resolution = resolution;
    record->place.name = source->Name().Str();
    record->place.existing = NewItem::Existing::Merge;
    EXPECT_EQ(folder->ReachAsFolder(record->place.folder), 0);
    EXPECT_EQ(record->Prepare(), 0);
    record->mayShareData = false;  // or a large file would be whole at once
    fReader.Begin(std::move(record));
  }

  // The reader decides on everything before the writer has changed anything.
  void ReadAll() {
    while (fReader.Step()) continue;
    fQueue.Enqueue(CopyItemType::EndOfCopy);
  }
  bool Write() { return fWriter->Step(); }
  int32_t Finish() {
    ReadAll();
    while (Write()) continue;
    fWriter.reset();
    return fQueue.Result();
  }

 private:
  const CopyClient fClient{this,
                           _NodeOperationCopyCallbacksV5{},
                           /*migrate=*/nullptr,
                           THeldClientContext(NodeClientContext()),
                           /*statusInterval=*/0,
                           TString()};
  TBasicOperationReporter fReporter{fClient, /*operationID=*/0};
  TCopyQueue fQueue;
  TCopyReader fReader{fQueue, /*operationID=*/0, TCopyReader::Options()};
  std::unique_ptr<TCopyWriter> fWriter = std::make_unique<TCopyWriter>(fQueue);
};
