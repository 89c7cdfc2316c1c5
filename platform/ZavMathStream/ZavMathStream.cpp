/*
 * Appends named fields to a string of bytes and reads them back in the same order. Writing puts
 * kind and name with WriteHead and the value with WriteRaw; reading asks FindHead whether the next
 * field is the wanted one and fetches bytes with Take, which checks the length first. Open headers
 * are kept on two stacks, _Starts for writing and _Ends for reading, and the innermost is closed
 * first. Closing a written one fills in its length, and the outermost also the checksum. Bad data
 * ends in Refuse, unbalanced headers in ZAV_THROW.
 */
#include "ZavMathStream.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <string_view>

#include "ZavExtHoxReplay.h"
#include "ZavMathLine.h"
#include "ZavMathTransformation.h"

// A field is its kind (one character), its name (length and characters) and its value; numbers are little-endian.
// Kinds: s, l, u, b integers of 64 bits; d double; t text; r record; I, D lists of integers and doubles; h header.

static_assert(std::endian::native == std::endian::little, "records are written as the machine holds them");

namespace {

// Since the second version a checksum of all that follows stands behind the magic word, so that no damage goes
// unnoticed. 0 stands for none.
const std::string FirstMagic = "PLXR\1", Magic = "PLXR\2";
using Checksum = std::uint64_t;
// The magic word takes 5 bytes and the checksum 8, so fields begin at byte 13; in a record of the
// first version they begin at byte 5.
const std::size_t CheckedHead = Magic.size() + sizeof(Checksum);

std::size_t HeadOf(const std::string& record) {
  return record.starts_with(FirstMagic) ? FirstMagic.size() : CheckedHead;
}

// Starts behind the checksum, which therefore does not cover itself. The cast keeps bytes above
// 127 from being extended with sign bits, and the product wraps around as unsigned numbers do.
Checksum ChecksumOf(const std::string& record) {
  Checksum sum = 0xcbf29ce484222325u;
  for (std::size_t i = CheckedHead; i < record.size(); ++i)
    sum = (sum ^ static_cast<unsigned char>(record[i])) * 0x100000001b3u;
  return sum;
}
const char Integers[] = "slub";
const char Kinds[] = "slubdtrIDh";

}  // namespace

ZavMathStream::ZavMathStream() : _Bytes(Magic + std::string(sizeof(Checksum), 0)), _Position(CheckedHead) {}

// _Bytes is declared before _Position, so HeadOf already sees the moved bytes. The size is tested
// before the checksum is copied out, as a record may end within it.
ZavMathStream::ZavMathStream(std::string bytes) : _Bytes(std::move(bytes)), _Position(HeadOf(_Bytes)) {
  if (_Bytes.starts_with(FirstMagic)) return;
  if (!_Bytes.starts_with(Magic) || _Bytes.size() < CheckedHead) Refuse("not a record of this version");
  Checksum sum = 0;
  std::memcpy(&sum, _Bytes.data() + Magic.size(), sizeof sum);
  if (sum && sum != ChecksumOf(_Bytes)) Refuse("changed since it was written");
}

void ZavMathStream::Refuse(const char* reason) const {
  ZavHoxInputError error("DamagedRecord");
  error.AddParameter(reason);
  error.AddParameter("at byte " + std::to_string(_Position));
  throw error;
}

bool ZavMathStream::IsEmpty() const {
  return _Bytes.size() == HeadOf(_Bytes);
}
bool ZavMathStream::IsAtStart() const {
  return _Position == HeadOf(_Bytes);
}

// --- Writing ----------------------------------------------------------------------------------------------------

const std::string& ZavMathStream::GetBytes() const {
  // While a header is open its length still stands as 0, and the bytes could not be read back.
  if (!_Starts.empty()) ZAV_THROW(InvalidInternalData);
  return _Bytes;
}

template <class T>
void ZavMathStream::WriteRaw(T value) {
  char bytes[sizeof(T)];
  std::memcpy(bytes, &value, sizeof(T));
  _Bytes.append(bytes, sizeof(T));
}

void ZavMathStream::WriteHead(char kind, const char* key) {
  // The checksum belongs to what stood there when the last header was closed.
  if (_Starts.empty()) std::memset(_Bytes.data() + Magic.size(), 0, sizeof(Checksum));
  // The length of the name takes one byte, so a longer name is cut to 255 characters; a null key
  // counts as an empty name.
  const std::size_t length = std::min<std::size_t>(key ? std::strlen(key) : 0, 255);
  _Bytes += kind;
  _Bytes += static_cast<char>(length);
  if (length) _Bytes.append(key, length);
}

void ZavMathStream::WriteInteger(char kind, std::int64_t value, const char* key) {
  WriteHead(kind, key);
  WriteRaw(value);
}

// A value that is not a number clears the flag but leaves greatest alone, because std::max keeps
// its first argument when the comparison fails; an infinite one does both.
void ZavMathStream::Contents::Take(double number) {
  hasOnlyNumbers = hasOnlyNumbers && std::isfinite(number);
  greatest = std::max(greatest, std::abs(number));
}

void ZavMathStream::WriteDouble(double value, const char* key) {
  if (_Contents) _Contents->Take(value);
  WriteHead('d', key);
  WriteRaw(value);
}

void ZavMathStream::WriteText(char kind, const std::string& text, const char* key) {
  WriteHead(kind, key);
  WriteRaw<std::uint64_t>(text.size());
  _Bytes += text;
}

void ZavMathStream::WriteString(const std::string& value, const char* key) {
  WriteText('t', value, key);
}

// The values are widened to 8 bytes whatever the list holds, so lists of short and of int look the
// same in the record.
template <class Values>
void ZavMathStream::WriteNumbers(char kind, const Values& values, const char* key) {
  WriteHead(kind, key);
  WriteRaw<std::uint64_t>(values.end() - values.begin());
  if (_Contents && kind == 'D')
    for (const auto value : values) _Contents->Take(value);
  for (const auto value : values) kind == 'D' ? WriteRaw<double>(value) : WriteRaw<std::int64_t>(value);
}

void ZavMathStream::OpenWriteStreamHeader(int version, const char* label) {
  WriteHead('h', label);
  WriteRaw<std::int32_t>(version);
  WriteRaw<std::uint64_t>(0);  // the length, known when the header is closed
  // Remembers where the contents begin, which is right behind the length. A header without label
  // opened at byte 13 has its version at 15, its length at 19 and its contents from 27.
  _Starts.push_back(_Bytes.size());
}

void ZavMathStream::CloseWriteStreamHeader() {
  if (_Starts.empty()) ZAV_THROW(InvalidInternalData);
  // Counts only the contents: if one unnamed integer of 10 bytes follows a start at 27, then 37 -
  // 27 = 10 is stored at byte 19.
  const std::uint64_t length = _Bytes.size() - _Starts.back();
  std::memcpy(_Bytes.data() + _Starts.back() - sizeof length, &length, sizeof length);
  _Starts.pop_back();
  // Only the outermost header brings the checksum up to date, since inner lengths are settled by
  // then. A field written later outside every header sets it back to 0, which reading takes as
  // none.
  if (!_Starts.empty()) return;
  const Checksum sum = ChecksumOf(_Bytes);
  std::memcpy(_Bytes.data() + Magic.size(), &sum, sizeof sum);
}

// --- Reading ----------------------------------------------------------------------------------------------------

const char* ZavMathStream::Take(std::size_t length) {
  // Compares with what is left instead of adding to _Position, so that a huge length from a
  // damaged record cannot overflow. _Position never lies behind the end, because a header may not
  // reach beyond the one around it.
  if (length > GetEnd() - _Position) Refuse("cut off");
  const char* bytes = _Bytes.data() + _Position;
  _Position += length;
  return bytes;
}

template <class T>
T ZavMathStream::ReadRaw() {
  T value;
  std::memcpy(&value, Take(sizeof value), sizeof value);
  return value;
}

// Enters the next field when it is of this kind, or of one taken as well. One of another kind is another field when its
// name says so; else the record is damaged.
bool ZavMathStream::FindHead(char kind, const char* key, const char* alsoTaken) {
  if (IsAtEnd()) return false;
  const std::size_t start = _Position;
  const char found = *Take(1);
  const std::size_t length = static_cast<unsigned char>(*Take(1));
  const std::string name(Take(length), length);
  // The name is not compared when the kind fits, which is how a renamed field is still read.
  if (found == kind) return true;
  // Zero is tested apart because std::strchr would find it as the end of the text; this also
  // protects the search in alsoTaken below.
  if (!found || !std::strchr(Kinds, found)) Refuse("unknown kind of field");
  if (key && *key && !name.empty() && name != key) {
    // Goes back to the start of the field, so that the next read meets it again.
    _Position = start;
    return false;
  }
  if (!std::strchr(alsoTaken, found)) Refuse("field of another kind");
  return true;
}

// Looks at the name behind the kind and length bytes. At least two bytes must be left, or rest[1]
// and substr would reach outside; a name that is cut off just compares as a shorter one.
bool ZavMathStream::IsNext(const char* key) const {
  const std::string_view rest(_Bytes.data() + _Position, IsAtEnd() ? 0 : GetEnd() - _Position);
  return rest.size() > 1 && rest.substr(2, static_cast<unsigned char>(rest[1])) == key;
}

template <class T>
bool ZavMathStream::ReadInteger(char kind, T& value, const char* key) {
  // Any kind of integer is taken, so a field written with WriteShort can be read with ReadLong.
  // The reverse works while the number fits: 70000 is refused for a short, and 2 for a bool.
  if (!FindHead(kind, key, Integers)) return false;
  const auto number = ReadRaw<std::int64_t>();
  if constexpr (sizeof(T) < sizeof number) {
    if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max()) Refuse("number out of range");
  }
  value = static_cast<T>(number);
  return true;
}

bool ZavMathStream::ReadShort(short& value, const char* key) {
  return ReadInteger('s', value, key);
}
bool ZavMathStream::ReadLong(std::int32_t& value, const char* key) {
  return ReadInteger('l', value, key);
}
// Unsigned numbers are tags of objects.
bool ZavMathStream::ReadULong(std::uint64_t& value, const char* key) {
  // The value is a single tag, so of several images only the first is kept, and 0 if there is
  // none. ReadTag gives them all.
  if (!ReadInteger('u', value, key)) return false;
  const std::vector<std::int64_t> images = FindImages(static_cast<std::int64_t>(value));
  value = images.empty() ? 0 : static_cast<std::uint64_t>(images.front());
  return true;
}
std::vector<std::int64_t> ZavMathStream::ReadTag(const char* key) {
  std::uint64_t tag = 0;
  ReadInteger('u', tag, key);
  return FindImages(static_cast<std::int64_t>(tag));
}
// Tag 0 stands for null and is not looked up. Without a session each tag is its own image.
std::vector<std::int64_t> ZavMathStream::FindImages(std::int64_t tag) const {
  return tag && _Replay && _Replay->GetSession() ? _Replay->FindImages(tag) : std::vector<std::int64_t>{tag};
}
bool ZavMathStream::ReadBoolean(bool& value, const char* key) {
  return ReadInteger('b', value, key);
}

bool ZavMathStream::ReadDouble(double& value, const char* key) {
  if (!FindHead('d', key)) return false;
  value = ReadRaw<double>();
  return true;
}

bool ZavMathStream::ReadText(char kind, std::string& text, const char* key) {
  if (!FindHead(kind, key)) return false;
  const auto length = ReadRaw<std::uint64_t>();
  // Take throws before assign begins, so text stays unchanged when the record is cut off.
  text.assign(Take(length), length);
  return true;
}

bool ZavMathStream::ReadString(std::string& value, const char* key) {
  return ReadText('t', value, key);
}

int ZavMathStream::ReadCount(const char* key) {
  std::int32_t count = 0;
  ReadLong(count, key);
  // Kind, length of the name and 8 bytes of value make 10 at least, as an empty text or list also
  // stores its 8-byte size. A count of 3 thus needs 30 more bytes, and a damaged one is refused
  // before the caller makes room for it.
  constexpr std::size_t SmallestField = 10;
  if (count < 0 || count * SmallestField > GetEnd() - _Position) Refuse("more records announced than there are");
  return count;
}

template <class T>
bool ZavMathStream::ReadNumbers(char kind, std::vector<T>& values, const char* key) {
  if (!FindHead(kind, key)) return false;
  const auto count = ReadRaw<std::uint64_t>();
  // Dividing what is left avoids the overflow that count * sizeof(T) could have, and refuses a
  // false count before memory is taken for it.
  if (count > (GetEnd() - _Position) / sizeof(T)) Refuse("list longer than the record");
  values.resize(count);
  if (count) std::memcpy(values.data(), Take(count * sizeof(T)), count * sizeof(T));
  return true;
}

// Unlike a plain field, a header that is absent throws. Its length must fit into the header around
// it, and the end is kept as a position in the whole record.
int ZavMathStream::OpenReadStreamHeader(int version, const char* label) {
  if (!FindHead('h', label)) Refuse("no header");
  const auto found = ReadRaw<std::int32_t>();
  const auto length = ReadRaw<std::uint64_t>();
  if (length > GetEnd() - _Position) Refuse("cut off");
  if (found > version) Refuse("written by a newer version");
  _Ends.push_back(_Position + length);
  return found;
}

void ZavMathStream::CloseReadStreamHeader() {
  if (_Ends.empty()) ZAV_THROW(InvalidInternalData);
  // Jumps to the end whatever was read, so the fields that follow the header are found even if
  // some within it were skipped.
  _Position = _Ends.back();
  _Ends.pop_back();
}

// The inner bytes are checked as a record of their own, with magic word and checksum. The replay
// is handed on, so that tags in there find their images too.
ZavMathStream ZavMathStream::ReadStream(const char* key) {
  std::string bytes;
  ZavMathStream record = ReadText('r', bytes, key) ? ZavMathStream(std::move(bytes)) : ZavMathStream();
  record._Replay = _Replay;
  return record;
}

// --- Geometry: lists of coordinates -----------------------------------------------------------------------------

bool ZavMathStream::ReadCoordinates(double* values, std::size_t count, const char* key) {
  std::vector<double> found;
  if (!ReadNumbers('D', found, key)) return false;
  if (found.size() != count) Refuse("wrong number of coordinates");
  for (double value : found)
    if (!std::isfinite(value)) Refuse("coordinate that is no number");
  std::copy(found.begin(), found.end(), values);
  return true;
}

void ZavMathStream::Write(const ZavMathPoint& value, const char* key) {
  Write(value - ZavMathPoint(), key);
}
void ZavMathStream::Write(const ZavMathVector& value, const char* key) {
  WriteNumbers('D', std::vector{value[0], value[1], value[2]}, key);
}
void ZavMathStream::Write(const ZavMathLine& value, const char* key) {
  const ZavMathPoint& o = value.GetOrigin();
  const ZavMathVector& d = value.GetDirection();
  WriteNumbers('D', std::vector{o[0], o[1], o[2], d[0], d[1], d[2]}, key);
}
void ZavMathStream::Write(const ZavMathPlane& value, const char* key) {
  Write(value.GetAxis(), key);
}
// Twelve numbers: the origin, then the three directions. A plane is written in the same way
// through its axis.
void ZavMathStream::Write(const ZavMathAxis& value, const char* key) {
  std::vector<double> coordinates;
  for (const ZavMathVector& v : {value.GetOrigin() - ZavMathPoint(), ZavMathVector(value.GetFirstDirection()),
                                 ZavMathVector(value.GetSecondDirection()), ZavMathVector(value.GetThirdDirection())})
    coordinates.insert(coordinates.end(), {v[0], v[1], v[2]});
  WriteNumbers('D', coordinates, key);
}
void ZavMathStream::Write(const ZavMathTransformation& value, const char* key) {
  std::vector<double> coefficients(12);
  value.GetCoefficients(12, coefficients.data());
  WriteNumbers('D', coefficients, key);
}

bool ZavMathStream::Read(ZavMathVector& value, const char* key) {
  double v[3];
  if (!ReadCoordinates(v, 3, key)) return false;
  value.SetCoord(v[0], v[1], v[2]);
  return true;
}
bool ZavMathStream::Read(ZavMathPoint& value, const char* key) {
  ZavMathVector v;
  if (!Read(v, key)) return false;
  value = ZavMathPoint() + v;
  return true;
}
bool ZavMathStream::Read(ZavMathDirection& value, const char* key) {
  ZavMathVector v;
  if (!Read(v, key)) return false;
  value = v;
  return true;
}
bool ZavMathStream::Read(ZavMathLine& value, const char* key) {
  double v[6];
  if (!ReadCoordinates(v, 6, key)) return false;
  if (FAILED(value.Set({v[0], v[1], v[2]}, {v[3], v[4], v[5]}))) Refuse("line without direction");
  return true;
}
bool ZavMathStream::Read(ZavMathAxis& value, const char* key) {
  double v[12];
  if (!ReadCoordinates(v, 12, key)) return false;
  if (FAILED(value.Set({v[0], v[1], v[2]}, {v[3], v[4], v[5]}, {v[6], v[7], v[8]}, {v[9], v[10], v[11]})))
    Refuse("flat axis system");
  return true;
}
// Reads all twelve numbers of the axis, so a flat one is refused here too, but the third direction
// is not used for the plane.
bool ZavMathStream::Read(ZavMathPlane& value, const char* key) {
  ZavMathAxis axis;
  if (!Read(axis, key)) return false;
  value.Set(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection());
  return true;
}
// Coefficients that SetCoefficients does not take give false and no exception, so false does not
// only mean that the field is absent.
bool ZavMathStream::Read(ZavMathTransformation& value, const char* key) {
  double coefficients[12];
  return ReadCoordinates(coefficients, 12, key) && SUCCEEDED(value.SetCoefficients(12, coefficients));
}

// --- Lists ------------------------------------------------------------------------------------------------------

void ZavMathStream::Write(const ZavListVal<short>& values, const char* key) {
  WriteNumbers('I', values, key);
}
void ZavMathStream::Write(const ZavListVal<int>& values, const char* key) {
  WriteNumbers('I', values, key);
}
void ZavMathStream::Write(const ZavListVal<double>& values, const char* key) {
  WriteNumbers('D', values, key);
}

bool ZavMathStream::Read(ZavListVal<int>& values, const char* key) {
  std::vector<std::int64_t> found;
  if (!ReadNumbers('I', found, key)) return false;
  // The former values go only once the field was found, so an absent one leaves the list as it
  // was.
  values.RemoveAll();
  for (std::int64_t value : found) {
    // The cast changes each number that does not fit, which the comparison with the original
    // reveals.
    if (value != static_cast<int>(value)) Refuse("number out of range");
    values.Append(static_cast<int>(value));
  }
  return true;
}
bool ZavMathStream::Read(ZavListVal<short>& values, const char* key) {
  ZavListVal<int> found;
  if (!Read(found, key)) return false;
  values.RemoveAll();
  for (int value : found) {
    if (value != static_cast<short>(value)) Refuse("number out of range");
    values.Append(static_cast<short>(value));
  }
  return true;
}
bool ZavMathStream::Read(ZavListVal<double>& values, const char* key) {
  std::vector<double> found;
  if (!ReadNumbers('D', found, key)) return false;
  values.RemoveAll();
  for (double value : found) values.Append(value);
  return true;
}

void ZavMathStream::WriteTags(const std::vector<std::int64_t>& tags, const char* key) {
  WriteNumbers('I', tags, key);
}

// The images of all tags are strung together, so places may shift: from 5, 0, 7, with 5 split into
// 8 and 9 and 7 gone, come 8, 9, 0. The 0 for null stays.
std::vector<std::int64_t> ZavMathStream::ReadTags(const char* key) {
  std::vector<std::int64_t> tags;
  ReadNumbers('I', tags, key);
  std::vector<std::int64_t> images;
  for (const std::int64_t tag : tags) {
    const std::vector<std::int64_t> found = FindImages(tag);
    images.insert(images.end(), found.begin(), found.end());
  }
  return images;
}
