/*
 * Holds the resources of one fork in a map between opening and closing. `create` and `open` both
 * fetch the bytes through `Read`, whose error codes tell an empty fork from a filled one. `Parse`
 * turns the bytes into the map and `Image` turns the map back into bytes. Setting and removing
 * change the map and mark it as changed; the file itself is written by `close`, or by `create` for
 * a new list.
 */
#include "platform/formats/ResourceFile.h"

#include "platform/files/FileData.h"
#include "platform/files/ForkStore.h"
#include "platform/files/WholeFile.h"
#include "platform/formats/PropertyList.h"

namespace {

// No data fork of this size is a resource file, whatever its name says.
constexpr uint64_t kMaxSize = 64 << 20;

// Nothing unless the object is an integer that T holds.
template <class T>
std::optional<T> Integer(QkTypeRef object) {
  // The type must be known before the cast. A boolean has a type of its own and stops here.
  if (object->typeID() != kQkTypeNumber) return std::nullopt;
  const auto* const number = static_cast<QkNumberRef>(object);
  const int64_t value = number->int64Value();
  // Narrowing and comparing finds what T cannot hold: 32768 as int16_t turns into -32768, and -1
  // as uint32_t into 4294967295. A double is refused even when it is whole, as 1.0 is.
  if (number->isDouble() || value != static_cast<T>(value)) return std::nullopt;
  return static_cast<T>(value);
}

}  // namespace

ErrorNumber ResourceFile::create(const Files::Place& place, Fork fork) {
  OpenFile opened;
  if (const ErrorNumber error =
          Files::OpenRegularFile(place, Files::Access::ReadWrite, Files::Links::RefuseLast, opened))
    return error;
  const ResourceFile file(std::move(opened), fork, true);
  std::vector<uint8_t> bytes;
  const ErrorNumber error = file.Read(bytes);
  if (error == kNoError) return kEEXIST;
  // Just an empty fork is written to. The image of an empty map is a list without elements, not
  // zero bytes, so a later `open` finds a list there.
  return error == kENOATTR ? file.Write(Image({})->bytes()) : error;
}

ErrorNumber ResourceFile::open(const Files::Place& place, Fork fork, Files::Access access,
                               std::unique_ptr<ResourceFile>& file) {
  OpenFile opened;
  if (const ErrorNumber error =
          Files::OpenRegularFile(place, access, Files::Links::RefuseLast, opened))
    return error;
  const bool isWritable = access != Files::Access::Read;
  // The constructor is private, out of reach of std::make_unique.
  std::unique_ptr<ResourceFile> found(new ResourceFile(std::move(opened), fork, isWritable));
  std::vector<uint8_t> bytes;
  if (const ErrorNumber error = found->Read(bytes)) return error;
  if (!Parse(bytes, found->fResources)) return kEINVAL;
  // Assigned last, so a failed open leaves the caller's pointer as it was.
  file = std::move(found);
  return kNoError;
}

QkDataRef ResourceFile::resource(uint32_t type, int16_t identifier) const {
  const auto found = fResources.find({type, identifier});
  return found == fResources.end() ? nullptr : found->second.get();
}

ErrorNumber ResourceFile::setResource(uint32_t type, int16_t identifier, QkDataRef data) {
  if (!fIsWritable) return kEACCES;
  // `data` must not be null, as it is dereferenced here.
  fResources[{type, identifier}] = static_cast<QkDataRef>(data->copy().get());
  fHasChanged = true;
  return kNoError;
}

ErrorNumber ResourceFile::removeResource(uint32_t type, int16_t identifier) {
  if (!fIsWritable) return kEACCES;
  if (fResources.erase({type, identifier}) == 0) return kENOATTR;
  fHasChanged = true;
  return kNoError;
}

ErrorNumber ResourceFile::close() {
  const ErrorNumber written = fHasChanged ? Write(Image(fResources)->bytes()) : kNoError;
  fHasChanged = false;
  const ErrorNumber closed = fFile.close();
  // The file is closed even when writing failed, and the error from writing is the one reported.
  return written ? written : closed;
}

ErrorNumber ResourceFile::Read(std::vector<uint8_t>& bytes) const {
  const int descriptor = fFile.descriptor();
  const ErrorNumber error = fFork == Fork::Resource
                                ? Files::ForkStore::Read(descriptor, bytes)
                                : Files::ReadWholeFile(descriptor, kMaxSize, bytes);
  if (error == kEFBIG) return kEINVAL;
  // An empty fork gets a code of its own, the one that `create` waits for.
  return error == kNoError && bytes.empty() ? kENOATTR : error;
}

ErrorNumber ResourceFile::Write(std::span<const uint8_t> bytes) const {
  const int descriptor = fFile.descriptor();
  return fFork == Fork::Resource ? Files::ForkStore::Write(descriptor, bytes)
                                 : Files::ReplaceData(descriptor, bytes);
}

bool ResourceFile::Parse(std::span<const uint8_t> bytes, Resources& resources) {
  const TRef<ZvObject*> list = QkPropertyListRead(bytes);
  if (!list || list->typeID() != kQkTypeArray) return false;
  const auto* const array = static_cast<QkArrayRef>(list.get());
  // Makes `i + 2` a valid index in each pass below. An empty list passes and gives an empty map.
  if (array->count() % 3 != 0) return false;
  for (size_t i = 0; i < array->count(); i += 3) {
    const std::optional<uint32_t> type = Integer<uint32_t>(array->objectAtIndex(i));
    const std::optional<int16_t> identifier = Integer<int16_t>(array->objectAtIndex(i + 1));
    ZvObject* const data = array->objectAtIndex(i + 2);
    if (!type || !identifier || data->typeID() != kQkTypeData) return false;
    // Of two entries with the same type and identifier the later one stays. After a failure the
    // map may be partly filled, and `open` then drops it with its object.
    resources[{*type, *identifier}] = static_cast<QkDataRef>(data);
  }
  return true;
}

TRef<ZvData*> ResourceFile::Image(const Resources& resources) {
  std::vector<TRef<ZvObject*>> objects;
  objects.reserve(3 * resources.size());
  // The map is sorted by type, then identifier, so the order of the calls that filled it does not
  // show in the list.
  for (const auto& [key, data] : resources) {
    objects.push_back(ZvNumber::with(int64_t{key.first}));
    objects.push_back(ZvNumber::with(int64_t{key.second}));
    objects.push_back(const_cast<QkData*>(data.get()));
  }
  return QkPropertyListWrite(ZvArray::with(std::move(objects)).get(), QkPropertyListFormat::Binary);
}
