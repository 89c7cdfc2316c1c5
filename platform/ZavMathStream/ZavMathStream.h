#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "ZavListPtr.h"
#include "ZavListVal.h"

class ZavExtHoxReplay;
class ZavGeoFactory;
class ZavMathAxis;
class ZavMathDirection;
class ZavMathLine;
class ZavMathPlane;
class ZavMathPoint;
class ZavMathTransformation;
class ZavMathVector;

// A record of named fields, in order. Operators write their inputs into one, and are made again from it.
//
// Reading follows the order: the next field is taken, also when its name has changed since. A field that is not there,
// because the record or its header ends or because a field of another kind and name stands in its place, leaves the
// value as it was and answers false. A record that is cut off or damaged throws; nothing in it is believed before it is
// checked.
//
//   ZavMathStream out;
//   out.OpenWriteStreamHeader(1, "");
//   out.WriteShort(2, "iVersion");
//   out.WriteDouble(radius, "Radius");
//   out.CloseWriteStreamHeader();
//
//   ZavMathStream in(bytes);
//   in.OpenReadStreamHeader(1, "");
//   short version = -1;
//   in.ReadShort(version, "iVersion");
//   ...
//   in.CloseReadStreamHeader();  // skips what was not read
class ZavMathStream {
 public:
  ZavMathStream();                            // an empty record, to write
  explicit ZavMathStream(std::string bytes);  // to read; throws for bytes that are no record or a newer one
  const std::string& GetBytes() const;        // what was written; every header must be closed
  bool IsEmpty() const;                       // nothing was written yet
  bool IsAtStart() const;                     // nothing was read yet

  // A bracket around fields that belong together. Brackets nest.
  void OpenWriteStreamHeader(int version, const char* label);
  void CloseWriteStreamHeader();
  // The version found; one above `version` is refused, because its fields may mean something else.
  int OpenReadStreamHeader(int version, const char* label);
  void CloseReadStreamHeader();
  bool IsAtEnd() const { return _Position >= GetEnd(); }  // of the header, or of the record outside every header
  bool IsNext(const char* key) const;                     // whether the next field has that name; nothing is read

  void WriteShort(short value, const char* key = "") { WriteInteger('s', value, key); }
  void WriteLong(std::int32_t value, const char* key = "") { WriteInteger('l', value, key); }
  void WriteULong(std::uint64_t value, const char* key = "") {
    WriteInteger('u', static_cast<std::int64_t>(value), key);
  }
  void WriteBoolean(bool value, const char* key = "") { WriteInteger('b', value, key); }
  void WriteDouble(double value, const char* key = "");
  void WriteString(const std::string& value, const char* key = "");

  bool ReadShort(short& value, const char* key = "");
  bool ReadLong(std::int32_t& value, const char* key = "");
  bool ReadULong(std::uint64_t& value, const char* key = "");
  bool ReadBoolean(bool& value, const char* key = "");
  bool ReadDouble(double& value, const char* key = "");
  bool ReadString(std::string& value, const char* key = "");
  // The number of fields or records that follow; 0 when there is none. Throws when the record is too short for so many.
  int ReadCount(const char* key = "");

  // Geometry; the same pair of names for every kind.
  void Write(const ZavMathPoint& value, const char* key = "");
  void Write(const ZavMathVector& value, const char* key = "");
  void Write(const ZavMathLine& value, const char* key = "");
  void Write(const ZavMathPlane& value, const char* key = "");
  void Write(const ZavMathAxis& value, const char* key = "");
  void Write(const ZavMathTransformation& value, const char* key = "");
  bool Read(ZavMathPoint& value, const char* key = "");
  bool Read(ZavMathVector& value, const char* key = "");
  bool Read(ZavMathDirection& value, const char* key = "");
  bool Read(ZavMathLine& value, const char* key = "");
  bool Read(ZavMathPlane& value, const char* key = "");
  bool Read(ZavMathAxis& value, const char* key = "");
  bool Read(ZavMathTransformation& value, const char* key = "");

  // Lists of numbers.
  void Write(const ZavListVal<short>& values, const char* key = "");
  void Write(const ZavListVal<int>& values, const char* key = "");
  void Write(const ZavListVal<double>& values, const char* key = "");
  bool Read(ZavListVal<short>& values, const char* key = "");
  bool Read(ZavListVal<int>& values, const char* key = "");
  bool Read(ZavListVal<double>& values, const char* key = "");

  // Objects of a factory, by tag. Null is recorded as such, and comes back for an object that is gone or of another
  // kind.
  //   stream.WriteObject(body, "Body");  ...  ZavBody* body = stream.ReadObject<ZavBody>(factory, "Body");
  template <class T>
  void WriteObject(const T* object, const char* key = "") {
    if (object && _Contents) _Contents->objects.push_back(static_cast<std::int64_t>(object->GetTag()));
    WriteULong(object ? object->GetTag() : 0, key);
  }
  template <class T, class Factory>
  T* ReadObject(const Factory& factory, const char* key = "") {
    std::uint64_t tag = 0;
    ReadULong(tag, key);
    return tag ? Find<T>(factory, tag) : nullptr;
  }
  template <class T>
  void WriteObjects(const ZavListPtr<T>& objects, const char* key = "") {
    std::vector<std::int64_t> tags;
    for (const T* object : objects) tags.push_back(object ? static_cast<std::int64_t>(object->GetTag()) : 0);
    WriteTags(tags, key);
  }
  template <class T, class Factory>
  void ReadObjects(const Factory& factory, ZavListPtr<T>& objects, const char* key = "") {  // appends them
    for (std::int64_t tag : ReadTags(key))
      objects.Append(tag ? Find<T>(factory, static_cast<std::uint64_t>(tag)) : nullptr);
  }

  // Tags alone, for whoever makes the objects again.
  void WriteTags(const std::vector<std::int64_t>& tags, const char* key = "");
  std::vector<std::int64_t> ReadTags(const char* key = "");
  std::vector<std::int64_t> ReadTag(const char* key = "");  // of one object, which may have become several

  // A record within the record, with headers of its own.
  void WriteStream(const ZavMathStream& record, const char* key = "") { WriteText('r', record.GetBytes(), key); }
  ZavMathStream ReadStream(const char* key = "");  // empty when there is none

  // For who looks at what an operator was given, and not at the record: filled by whatever is written.
  struct Contents {
    bool hasOnlyNumbers = true;         // none that is infinite or not a number
    double greatest = 0;                // of all numbers, without sign
    std::vector<std::int64_t> objects;  // tags; in lists also 0, for null
    void Take(double number);
  };
  Contents* GetContents() const { return _Contents; }
  void SetContents(Contents* contents) { _Contents = contents; }

  // The model that the first record holds, and the last tag given by then; later records name what came after it, too.
  struct Model {
    ZavGeoFactory* factory = nullptr;
    unsigned long lastTag = 0;
    std::weak_ptr<const char> alive = {};  // as long as the factory is
  };
  Model GetModel() const { return _Model.alive.expired() ? Model() : _Model; }
  void SetModel(const Model& model) { _Model = model; }

  // Keeps what loaders make until the replay is over. Null outside a replay.
  ZavExtHoxReplay* GetReplay() const { return _Replay; }
  void SetReplay(ZavExtHoxReplay* replay) { _Replay = replay; }

 private:
  template <class T, class Factory>
  static T* Find(const Factory& factory, std::uint64_t tag) {
    if constexpr (requires { T::TypeId; })
      return factory.template FindByTag<T>(tag);
    else
      return factory.FindByTag(tag);  // the base of all objects
  }
  std::vector<std::int64_t> FindImages(std::int64_t tag) const;
  void WriteHead(char kind, const char* key);
  template <class T>
  void WriteRaw(T value);
  void WriteInteger(char kind, std::int64_t value, const char* key);
  void WriteText(char kind, const std::string& text, const char* key);
  template <class Values>
  void WriteNumbers(char kind, const Values& values, const char* key);

  std::size_t GetEnd() const { return _Ends.empty() ? _Bytes.size() : _Ends.back(); }
  bool FindHead(char kind, const char* key, const char* alsoTaken = "");
  const char* Take(std::size_t length);
  template <class T>
  T ReadRaw();
  template <class T>
  bool ReadInteger(char kind, T& value, const char* key);
  bool ReadText(char kind, std::string& text, const char* key);
  template <class T>
  bool ReadNumbers(char kind, std::vector<T>& values, const char* key);
  bool ReadCoordinates(double* values, std::size_t count, const char* key);
  [[noreturn]] void Refuse(const char* reason) const;

  std::string _Bytes;
  std::size_t _Position = 0;
  std::vector<std::size_t> _Ends;    // of the headers being read
  std::vector<std::size_t> _Starts;  // of the headers being written
  ZavExtHoxReplay* _Replay = nullptr;
  Contents* _Contents = nullptr;
  Model _Model;
};

using ZavHoxStream = ZavMathStream;
