/*
 * Keeps the edit state of parameters and records them in a stream. A change sets its origin and a
 * running number through MarkChanged, which lets parameters be compared by age, while TakeState
 * copies that state instead of making a new change. For records, WriteParameter looks up the
 * dynamic type in ValueKinds and writes its index, and ReadParameter uses that index to make an
 * object of the same type before ReadValue fills it. The Put, Take and Show overloads do this work
 * for single values, so each Put must match its Take field by field.
 */
#include "ZavManifoldParameter.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include "ZavBody.h"
#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHVertex.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"

// The counter is shared by all parameters, so IsNewerThan can compare any two of them. It is
// raised before it is stored: the first change gets 1, and a parameter that has never changed
// stays at 0, older than every changed one. A new change has not reached the siblings yet, hence
// the reset of _Propagated.
void ZavManifoldParameter::MarkChanged(int origin) {
  static std::atomic<unsigned long> changes = 0;
  _Changed = origin;
  _LastChange = ++changes;
  _Propagated = false;
}

// Setting the flag that it has already leaves origin and change number alone, so a repeated call
// does not make the parameter look newer. The lock on editing holds for ByCaller only; the other
// origins pass.
void ZavManifoldParameter::SetActive(bool active, int origin) {
  if (origin == ByCaller && !_Editable) return;
  if (_Active != active) MarkChanged(origin);
  _Active = active;
}

// Owners are compared by pointer, so parameters of two descriptions of one body differ until
// SetOwner has aligned them.
bool ZavManifoldParameter::IsSameParameter(const ZavManifoldParameter& other) const {
  return _Key == other._Key && _Declaration == other._Declaration && _Group == other._Group && _Id == other._Id &&
         _Description == other._Description;
}

HRESULT ZavManifoldParameter::UpdateParameter(const ZavManifoldParameter& other) {
  return &other == this || IsSameParameter(other) ? TakeState(other) : E_FAIL;
}

// The value comes first because it alone can fail: on another kind TakeValue returns false before
// any field is touched. The change number is copied, not counted anew, so afterwards neither
// parameter is newer than the other.
HRESULT ZavManifoldParameter::TakeState(const ZavManifoldParameter& like) {
  if (!TakeValue(like)) return E_FAIL;
  _Changed = like._Changed;
  _Active = like._Active;
  _Propagated = like._Propagated;
  _LastChange = like._LastChange;
  return S_OK;
}

// A ZavManifoldHValue gives null here although it holds a double too: it derives from
// ZavManifoldTypedValue<double>, not from ZavManifoldValue.
ZavManifoldValue* ZavManifoldParameter::GetAsValue() {
  return GetAs<ZavManifoldValue>();
}
ZavManifoldHValue* ZavManifoldParameter::GetAsHValue() {
  return GetAs<ZavManifoldHValue>();
}
ZavManifoldKeepTopValueImpl* ZavManifoldParameter::GetAsKeepTopValue() {
  return GetAs<ZavManifoldKeepTopValueImpl>();
}
ZavManifoldLiveBody* ZavManifoldParameter::GetAsLiveBody() {
  return GetAs<ZavManifoldLiveBody>();
}

// Decides by key whether the number is a length or an angle, ratio or the like. ChamferSecond can
// be either, so the definition of its chamfer is asked; without a declaration or a chamfer it
// counts as a length.
bool ZavManifoldValue::IsLength() const {
  constexpr int LengthAndAngle = 2;
  const ZavBoneChamfer* chamfer =
      GetKey() == ChamferSecond && GetDeclaration() ? GetDeclaration()->GetAsBoneChamfer() : nullptr;
  if (chamfer && chamfer->GetDefinition().type == LengthAndAngle) return false;
  return GetKey() != DraftAngle && GetKey() != FilletLocalRatio && GetKey() != PatternValue;
}

// ScaleValues also scales the accepted value, so a later Restore gives a number in the new
// measure. With ratio 0.001 a FilletRadius of 8 becomes 0.008, while a DraftAngle stays as it is.
void ZavManifoldValue::Scale(double ratio) {
  if (IsLength()) ScaleValues(ratio);
}

// The slope is copied, so the caller's double need not outlive the call. _HasSlope keeps a given
// slope of 0 apart from none, for which GetFirstDeriv returns null.
ZavManifoldHValue::ZavManifoldHValue(int key, ZavDeclarativeManifold* declaration, double value, ZavHVertex* at,
                                     const double* slope)
    : ZavManifoldTypedValue(key, declaration, value),
      _At(at),
      _Slope(slope ? *slope : 0),
      _HasSlope(slope != nullptr) {}
// Defined here, where ZavHVertex is a complete type; the header only declares it.
ZavManifoldHValue::~ZavManifoldHValue() = default;

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

void Put(ZavMathStream& stream, double value) {
  stream.WriteDouble(value);
}
void Put(ZavMathStream& stream, int value) {
  stream.WriteLong(value);
}
void Put(ZavMathStream& stream, bool value) {
  stream.WriteBoolean(value);
}
void Put(ZavMathStream& stream, const ZavMathVector& value) {
  stream.Write(value);
}
void Put(ZavMathStream& stream, const ZavMathPoint& value) {
  stream.Write(value);
}
// Records the body in place of the live body, and Take finds the live body again from it. Without
// this overload the pointer would convert silently to bool and be written as a flag.
void Put(ZavMathStream& stream, ZavLiveBody* value) {
  stream.WriteObject(value ? value->GetBody() : nullptr);
}
void Put(ZavMathStream& stream, const ZavPatternActivationInstanceStructure& value) {
  stream.WriteShort(value.GetInstance());
  stream.WriteLong(value.GetActivationMode());
}

template <class Value>
void Show(ZavHoxOutput& output, const Value& value) {
  output << value;
}
// The parameter type matches a ZavLiveBody* as exactly as the template above does, and on a tie
// the plain function wins. A null pointer shows as "body 0".
void Show(ZavHoxOutput& output, ZavLiveBody* const& value) {
  output << "body " << (value ? value->GetBody()->GetTag() : 0);
}
void Show(ZavHoxOutput& output, const ZavPatternActivationInstanceStructure& value) {
  output << value.GetInstance() << ": " << value.GetActivationMode();
}

void Take(ZavMathStream& stream, const ZavGeoFactory&, double& value) {
  stream.ReadDouble(value);
}
void Take(ZavMathStream& stream, const ZavGeoFactory&, int& value) {
  stream.ReadLong(value);
}
void Take(ZavMathStream& stream, const ZavGeoFactory&, bool& value) {
  stream.ReadBoolean(value);
}
void Take(ZavMathStream& stream, const ZavGeoFactory&, ZavMathVector& value) {
  stream.Read(value);
}
void Take(ZavMathStream& stream, const ZavGeoFactory&, ZavMathPoint& value) {
  stream.Read(value);
}
void Take(ZavMathStream& stream, const ZavGeoFactory& factory, ZavLiveBody*& value) {
  value = ZavLiveBody::GetLiveBody(stream.ReadObject<ZavBody>(factory));
}
// The structure has no setters, so both fields are read into locals, in the order of Put, and
// assigned together.
void Take(ZavMathStream& stream, const ZavGeoFactory&, ZavPatternActivationInstanceStructure& value) {
  short instance = 0;
  std::int32_t mode = 1;
  stream.ReadShort(instance);
  stream.ReadLong(mode);
  value = {instance, mode};
}

// Kinds of value by their number in records.
template <class T>
SharedPtr<ZavManifoldParameter> Make(int key, ZavDeclarativeManifold* declaration, ZavCellManifoldGroup* group) {
  using Value = std::remove_cvref_t<decltype(std::declval<T>().GetValue())>;
  // Value{} only fills the constructor's argument; ReadValue overwrites it with the recorded
  // values.
  return SharedPtr<ZavManifoldParameter>::Take(new T(key, declaration, Value{}, group));
}
// Needs its own version because the constructor takes a place and a slope where the others take a
// group. The place is null until ReadValue sets it.
template <>
SharedPtr<ZavManifoldParameter> Make<ZavManifoldHValue>(int key, ZavDeclarativeManifold* declaration,
                                                        ZavCellManifoldGroup*) {
  return SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldHValue(key, declaration, 0, nullptr));
}
template <class T>
bool Is(const ZavManifoldParameter& parameter) {
  return parameter.GetAs<T>() != nullptr;
}

struct ValueKind {
  bool (*is)(const ZavManifoldParameter&);
  SharedPtr<ZavManifoldParameter> (*make)(int, ZavDeclarativeManifold*, ZavCellManifoldGroup*);
};
template <class T>
constexpr ValueKind KindOf{&Is<T>, &Make<T>};
// The position is the number in records, from 0 for ZavManifoldValue to 8 for the pattern
// activation, so entries must not move and new ones belong at the end. WriteParameter takes the
// first match, and a derived type also matches its base: ZavManifoldKeepTopValueImpl has to stand
// before ZavManifoldBooleanValue, or it would be recorded as a plain bool.
constexpr ValueKind ValueKinds[] = {
    KindOf<ZavManifoldValue>,        KindOf<ZavManifoldIntValue>, KindOf<ZavManifoldKeepTopValueImpl>,
    KindOf<ZavManifoldBooleanValue>, KindOf<ZavManifoldVector>,   KindOf<ZavManifoldMathPoint>,
    KindOf<ZavManifoldHValue>,       KindOf<ZavManifoldLiveBody>, KindOf<ZavManifoldPatternActivationInstanceValue>,
};

// A measured vertex is followed by its reference, written by the same function, so a chain of
// references becomes a run of records. It ends at an intersection, which has no reference, or at a
// null one, written as kind -1.
void WriteHVertex(ZavMathStream& stream, const ZavHVertex* at) {
  stream.WriteLong(at ? at->GetKind() : -1, "HVertex");
  if (!at) return;
  ZavMathPoint position;
  const bool positioned = at->GetPosition(position);
  stream.WriteBoolean(positioned);
  if (positioned) stream.Write(position);
  if (const auto* meeting = dynamic_cast<const ZavIntersectionHVertex*>(at)) {
    stream.WriteLong(static_cast<int>(meeting->GetMeeting().size()));
    for (const ZavListPtrZavCellManifold& manifolds : meeting->GetMeeting()) stream.WriteObjects(manifolds);
    return;
  }
  // The cast to a reference throws std::bad_cast for a vertex that is neither an intersection nor
  // measured.
  const auto& measured = dynamic_cast<const ZavMeasuredHVertex&>(*at);
  stream.WriteDouble(measured.GetValue());
  stream.WriteLong(measured.GetDirection());
  stream.WriteBoolean(measured.GetHEdge() != nullptr);
  if (const ZavHEdge* along = measured.GetHEdge()) {
    stream.WriteObjects(along->GetFirstSide());
    stream.WriteObjects(along->GetSecondSide());
    stream.WriteObjects(along->GetRelimiting());
  }
  WriteHVertex(stream, measured.GetReference());
}

// Mirrors WriteHVertex step by step, including the recursion for the reference. Every kind that is
// neither negative, Intersection nor Ratio is made as a distance.
SharedPtr<ZavHVertex> ReadHVertex(ZavMathStream& stream, const ZavGeoFactory& factory) {
  std::int32_t kind = -1;
  stream.ReadLong(kind, "HVertex");
  if (kind < 0) return {};
  bool positioned = false;
  ZavMathPoint position;
  stream.ReadBoolean(positioned);
  if (positioned) stream.Read(position);
  SharedPtr<ZavHVertex> made;
  if (kind == ZavHVertex::Intersection) {
    std::vector<ZavListPtrZavCellManifold> meeting(stream.ReadCount());
    for (ZavListPtrZavCellManifold& manifolds : meeting) stream.ReadObjects(factory, manifolds);
    made = SharedPtr<ZavHVertex>::Take(new ZavIntersectionHVertex(std::move(meeting)));
  } else {
    double value = 0;
    std::int32_t direction = 1;
    bool along = false;
    stream.ReadDouble(value);
    stream.ReadLong(direction);
    stream.ReadBoolean(along);
    ZavListPtrZavCellManifold first, second, relimiting;
    if (along) {
      stream.ReadObjects(factory, first);
      stream.ReadObjects(factory, second);
      stream.ReadObjects(factory, relimiting);
    }
    const auto edge = SharedPtr<ZavHEdge>::Take(along ? new ZavHEdge(first, second, relimiting) : nullptr);
    const SharedPtr<ZavHVertex> reference = ReadHVertex(stream, factory);
    if (kind == ZavHVertex::Ratio)
      made = SharedPtr<ZavHVertex>::Take(new ZavRatioHVertex(edge.get(), value, direction, reference.get()));
    else
      made = SharedPtr<ZavHVertex>::Take(new ZavDistanceHVertex(edge.get(), value, direction, reference.get()));
  }
  // The position stands early in the record but has to wait until the vertex exists.
  if (positioned) made->SetPosition(position);
  return made;
}

}  // namespace

template <class T>
void ZavManifoldTypedValue<T>::WriteValue(ZavMathStream& stream) const {
  for (const T& value : {_Initial, _Former, _Value}) Put(stream, value);
}
template <class T>
void ZavManifoldTypedValue<T>::ReadValue(ZavMathStream& stream, const ZavGeoFactory& factory) {
  // Goes through pointers because a braced list of the members themselves would hold constant
  // copies, and the values read would never reach the object.
  for (T* value : {&_Initial, &_Former, &_Value}) Take(stream, factory, *value);
}
template <class T>
void ZavManifoldTypedValue<T>::DumpValue(ZavHoxOutput& output) const {
  Show(output, _Initial);
  output << " -> ";
  Show(output, _Value);
}
// The three methods above are defined here and not in the header, so every value type in use needs
// its line; a missing one shows up as an unresolved symbol when linking.
template class ZavManifoldTypedValue<double>;
template class ZavManifoldTypedValue<int>;
template class ZavManifoldTypedValue<bool>;
template class ZavManifoldTypedValue<ZavMathVector>;
template class ZavManifoldTypedValue<ZavMathPoint>;
template class ZavManifoldTypedValue<ZavLiveBody*>;
template class ZavManifoldTypedValue<ZavPatternActivationInstanceStructure>;

void ZavManifoldHValue::WriteValue(ZavMathStream& stream) const {
  ZavManifoldTypedValue::WriteValue(stream);
  stream.WriteBoolean(_HasSlope);
  stream.WriteDouble(_Slope);
  WriteHVertex(stream, _At.get());
}
void ZavManifoldHValue::ReadValue(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ZavManifoldTypedValue::ReadValue(stream, factory);
  stream.ReadBoolean(_HasSlope);
  stream.ReadDouble(_Slope);
  _At = ReadHVertex(stream, factory);
}

void ZavManifoldParameter::WriteParameter(ZavMathStream& stream) const {
  const auto* kind =
      std::find_if(std::begin(ValueKinds), std::end(ValueKinds), [&](const ValueKind& each) { return each.is(*this); });
  // Thrown before the header is opened, so an unknown type leaves no half-written record in the
  // stream.
  if (kind == std::end(ValueKinds)) ZAV_THROW(InvalidInternalData);
  stream.OpenWriteStreamHeader(1, "Parameter");
  stream.WriteLong(static_cast<int>(kind - ValueKinds), "Kind");
  stream.WriteLong(_Key, "Key");
  stream.WriteObject(_Declaration, "Declaration");
  stream.WriteObject(_Group, "Group");
  stream.WriteLong(static_cast<int>(_Id), "Id");
  stream.WriteString(_Description, "Description");
  stream.WriteLong(_Changed, "Changed");
  stream.WriteBoolean(_Active, "Active");
  WriteValue(stream);
  stream.CloseWriteStreamHeader();
}

SharedPtr<ZavManifoldParameter> ZavManifoldParameter::ReadParameter(ZavMathStream& stream,
                                                                    const ZavGeoFactory& factory) {
  stream.OpenReadStreamHeader(1, "Parameter");
  std::int32_t kind = -1, key = 0, id = 0, changed = 0;
  stream.ReadLong(kind, "Kind");
  stream.ReadLong(key, "Key");
  auto* declaration = stream.ReadObject<ZavDeclarativeManifold>(factory, "Declaration");
  auto* group = stream.ReadObject<ZavCellManifoldGroup>(factory, "Group");
  // Checked before the number serves as an index into ValueKinds, and even when both owners are
  // missing.
  if (kind < 0 || kind >= std::ssize(ValueKinds)) {
    ZavHoxInputError error("DamagedRecord");
    error.AddParameter("parameter of no kind");
    throw error;
  }
  SharedPtr<ZavManifoldParameter> read;
  // With neither owner found no object is made and the result is empty. The fields from Id on stay
  // unread then, and only the header is closed.
  if (declaration || group) {
    read = ValueKinds[kind].make(key, declaration, group);
    stream.ReadLong(id, "Id");
    stream.ReadString(read->_Description, "Description");
    stream.ReadLong(changed, "Changed");
    stream.ReadBoolean(read->_Active, "Active");
    // The stream holds signed numbers; the casts on both sides undo each other, so 4294967295 is
    // written as -1 and comes back unchanged.
    read->_Id = static_cast<unsigned>(id);
    // Set directly, as MarkChanged would count the reading as a new change. _LastChange stays 0.
    read->_Changed = changed;
    read->ReadValue(stream, factory);
  }
  stream.CloseReadStreamHeader();
  return read;
}

// Gives a line such as "Parameter 0 of 12/0: 5 -> 8": key, tags of declaration and group with 0
// for the missing one, then the first and the present value.
void ZavManifoldParameter::Dump(ZavHoxOutput& output) const {
  output << "  Parameter " << _Key << " of " << (_Declaration ? _Declaration->GetTag() : 0) << "/"
         << (_Group ? _Group->GetTag() : 0) << (_Active ? ": " : ", inactive: ");
  DumpValue(output);
  output << "\n";
}
