#pragma once
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "ZavError.h"
#include "ZavMathStream.h"

class ZavGeoFactory;
class ZavGeometry;

// The inputs of an operator, described once for both directions: the same lines write the fields from values and read
// them back. An operator says what it records in a struct; ZavWriteInputs and ZavLoadOperator (ZavOperatorInputs.h) do
// the rest.
//
//   struct SplitInputs {
//     static constexpr short Newest = 3;
//     ZavListPtrZavFace faces;
//     double depth = 0;
//     bool keepsTool = false;  // came with version 2
//     void Exchange(ZavOperatorRecord& record) {
//       record.Objects(faces);
//       record.Length(depth, "Depth");
//       if (record.Since(2)) record.Flag(keepsTool, "KeepsTool");
//     }
//   };
//
// A missing field leaves its value as it was. Objects that the record names and the factory does not know are refused,
// so that a damaged record changes nothing.
class ZavOperatorRecord {
 public:
  explicit ZavOperatorRecord(ZavMathStream& toWrite) : _Stream(toWrite) {}
  ZavOperatorRecord(ZavMathStream& toRead, const ZavGeoFactory& factory, double scale = 1)
      : _Stream(toRead), _Factory(&factory), _Scale(scale) {}

  bool IsReading() const { return _Factory != nullptr; }
  ZavMathStream& GetStream() const { return _Stream; }
  const ZavGeoFactory* GetFactory() const { return _Factory; }  // null while writing
  double GetScale() const { return _Scale; }                    // by which lengths grow when they are read

  // The version found, -1 without one; or the newest, which is written.
  short Version(short newest, const char* key = "iVersion");
  short GetVersion() const { return _Version; }
  void SetVersion(short version) { _Version = version; }  // for who has read it already
  // Whether fields that came with that version stand here. Today's form is written.
  bool Since(short version) const { return _Version >= version; }
  bool Before(short version) const { return IsReading() && _Version < version; }
  // Some fields stand in the first record of a stream only; later ones change the operator that it made.
  bool IsFirst() const { return _IsFirst; }
  void SetFirst(bool first) { _IsFirst = first; }
  // Those that came with a later record: their tags count there before those of the factory.
  using ObjectsByTag = std::unordered_map<unsigned long, ZavGeometry*>;
  void SetLater(const ObjectsByTag& objects) { _Later = &objects; }
  // Objects that stand before the operator's own fields, after the body, as older records list them: only their number
  // is a field. They are taken in the order in which they are asked for.
  void SetRecorded(const ZavListPtr<ZavGeometry>& objects) { _Recorded = &objects; }
  template <class T>
  void RecordedObjects(ZavListPtr<T>& objects, const char* countKey) {
    int count = objects.Size();
    Long(count, countKey);
    if (!IsReading()) return;
    if (count < 0 || (count && (!_Recorded || count > _Recorded->Size() - _Next + 1))) ZAV_THROW(InvalidInputData);
    objects.RemoveAll();
    for (; count > 0; --count)
      if (T* object = ZavCast<T>((*_Recorded)[_Next++])) objects.Append(object);
  }

  template <class T>
  T* GetRecorded(int i = 1) const {  // the i-th of them, the operator's body first; null while writing
    return _Recorded && i <= _Recorded->Size() ? ZavCast<T>((*_Recorded)[i]) : nullptr;
  }

  int Count(int count, const char* key);  // of records that follow
  void Short(int& value, const char* key);
  void Short(short& value, const char* key);
  void Long(int& value, const char* key);
  void Flag(bool& value, const char* key);
  void Double(double& value, const char* key);
  void Length(double& value, const char* key);  // follows the scale, as planes, points and translations do
  void Plane(ZavMathPlane& plane, const char* key = "");
  void Point(ZavMathPoint& point, const char* key = "");
  void Axis(ZavMathAxis& axis, const char* key = "");
  void Move(ZavMathTransformation& move, const char* key = "");
  template <class Enum>
  void Kind(Enum& value, const char* key) {  // an enumeration, as a short
    int number = static_cast<int>(value);
    Short(number, key);
    value = static_cast<Enum>(number);
  }
  // Whatever it is, with a name that says nothing: numbers, flags, objects, and geometry that no scale changes.
  template <class Value>
  void Any(Value& value, const char* key = "") {
    if constexpr (std::is_same_v<Value, bool>)
      Flag(value, key);
    else if constexpr (std::is_same_v<Value, short>)
      Short(value, key);
    else if constexpr (std::is_same_v<Value, int>)
      Long(value, key);
    else if constexpr (std::is_same_v<Value, double>)
      Double(value, key);
    else
      IsReading() ? void(_Stream.Read(value, key)) : _Stream.Write(value, key);
  }
  template <class T>
  void Any(ZavListPtr<T>& objects, const char* key = "") {
    Objects(objects, key);
  }
  template <class T>
  void Any(std::vector<T>& values, const char* key = "") {
    ZavListVal<T> list;
    for (const T& value : values) list.Append(value);
    Any(list, key);
    values.assign(list.begin(), list.end());
  }

  // An option that has no place among the operator's own fields. It stands behind all of these, under a name of its
  // own, and only when it differs from its default, so that a record without it is as it always was.
  template <class Value>
  void Option(Value& value, const char* key, const Value& byDefault = Value()) {
    if (IsReading() ? _Stream.IsNext(key) : !(value == byDefault)) Any(value, key);
  }
  // The same for several fields that belong together; `differs` is asked while writing.
  template <class Fields>
  void OptionalSection(bool differs, const char* key, const Fields& fields) {
    if (IsReading() ? !_Stream.IsNext(key) : !differs) return;
    Section(1, fields, key);
  }

  template <class T>
  void Object(T*& object, const char* key = "") {
    if (!IsReading()) return _Stream.WriteObject(object, key);
    std::uint64_t tag = 0;
    _Stream.ReadULong(tag, key);
    object = Read<T>(static_cast<std::int64_t>(tag));
  }
  template <class T>
  void Objects(ZavListPtr<T>& objects, const char* key = "") {
    if (!IsReading()) return _Stream.WriteObjects(objects, key);
    objects.RemoveAll();
    for (const std::int64_t tag : _Stream.ReadTags(key)) {
      objects.Append(tag ? Known<T>(static_cast<unsigned long>(tag)) : nullptr);
      if (tag && !objects[objects.Size()]) ZAV_THROW(InvalidInputData);
    }
  }
  template <class T>
  void CountedObjects(ZavListPtr<T>& objects, const char* countKey, const char* key = "") {  // one field for each
    const int count = Count(objects.Size(), countKey);
    if (IsReading()) objects.RemoveAll();
    for (int i = 1; i <= count; ++i) {
      if (IsReading()) {
        for (const std::int64_t tag : _Stream.ReadTag(key)) objects.Append(Read<T>(tag));
        continue;
      }
      if (!objects[i] && _Stream.GetContents()) _Stream.GetContents()->objects.push_back(0);
      _Stream.WriteObject(objects[i], key);
    }
  }
  template <class Item>
  void Items(std::vector<Item>& items, const char* countKey) {  // each with its own Exchange
    const int count = Count(static_cast<int>(items.size()), countKey);
    if (IsReading()) items.clear();
    for (int i = 0; i < count; ++i) (IsReading() ? items.emplace_back() : items[i]).Exchange(*this);
  }
  // A part with a version of its own, which is answered: what a base class or a context adds to the record.
  template <class Fields>
  short Section(short newest, const Fields& fields, const char* key = "iVersion") {
    const short outer = _Version, found = Version(newest, key);
    fields();
    _Version = outer;
    return found;
  }

 private:
  template <class T,
            class Factory = ZavGeoFactory>  // as a parameter, so that its header is needed only where it is used
  T* Known(unsigned long tag) const {
    if (_Later && _Later->contains(tag)) return ZavCast<T>(_Later->at(tag));
    return static_cast<const Factory&>(*_Factory).template FindByTag<T>(tag);
  }

  template <class T>
  T* Read(std::int64_t tag) const {  // null for one that is gone or of another kind
    T* object = tag ? Known<T>(static_cast<unsigned long>(tag)) : nullptr;
    if (tag && !object && !_IsFirst) ZAV_THROW(InvalidInputData);  // to go on without would give another result
    return object;
  }

  ZavMathStream& _Stream;
  const ZavGeoFactory* _Factory = nullptr;
  ZavMathPoint Scaled(const ZavMathPoint& point) const;
  const ZavListPtr<ZavGeometry>* _Recorded = nullptr;
  const ObjectsByTag* _Later = nullptr;
  int _Next = 2;
  double _Scale = 1;
  short _Version = -1;
  bool _IsFirst = true;
};
