#pragma once
#include <cmath>
#include <string>
#include <type_traits>

#include "HRESULT.h"
#include "SharedPtr.h"
#include "ZavListPtrTypes.h"
#include "ZavMathPoint.h"

class ZavGeoFactory;
class ZavHVertex;
class ZavHoxOutput;
class ZavLiveBody;
class ZavManifoldHValue;
class ZavManifoldKeepTopValueImpl;
class ZavManifoldLiveBody;
class ZavManifoldValue;
class ZavMathStream;
class ZavfynAdvancedStampData;

// One value of a feature that users can edit: the radius of a fillet, the angle of a draft, the spacing of a pattern.
// Belongs to a feature or to a group. An edit sets new values and hands the parameters over under its operator's
// number; whoever rebuilds the feature reads them there.
//
//   if (ZavManifoldValue* radius = parameter->GetAsValue()) radius->SetValue(8);
class ZavManifoldParameter : public ZavCounted {
 public:
  // What the value means. Recorded, so the numbers stay as they are.
  enum Key : int {
    FilletRadius = 0,
    PlaneOffset = 1,
    CylinderRadius = 3,
    SphereRadius = 5,
    ChamferFirst = 7,
    ChamferSecond = 8,
    ChamferWidth = 9,
    ChamferHeight = 10,
    PatternCount = 12,
    PatternVector = 13,
    PatternPoint = 14,
    PatternValue = 15,
    PatternActivation = 17,
    PatternReference = 20,
    FilletLocalRadius = 22,
    FilletRadiusType = 24,
    FilletSectionType = 25,
    FilletLocalRatio = 26,     // where a local radius is: its number is the parameter's,
    FilletLocalDistance = 27,  // and it is counted from the start of the fillet
    OffsetThickness = 29,
    Redeclaration = 31,
    ButtonRemoval = 32,
    DraftAngle = 33,
    DraftDirection = 34,
    ButtonRadius = 35,
    ButtonHeight = 36,
    KeepStampTop = 39,
    KeepStampBottom = 40,
  };
  // Who sets a value: the user or another parameter, the system while it spreads a change, a copy to a repeated
  // feature.
  enum Origin : int { ByCaller = 1, BySystem = 2, ByReplication = 3 };

  ZavManifoldParameter(int key, ZavDeclarativeManifold* declaration, ZavCellManifoldGroup* group = nullptr)
      : _Declaration(declaration), _Group(group), _Key(key) {}

  int GetKey() const { return _Key; }
  unsigned GetId() const { return _Id; }  // tells several of one key on one feature apart
  void SetId(unsigned id) { _Id = id; }
  const std::string& GetDescription() const { return _Description; }
  void SetDescription(const std::string& description) { _Description = description; }

  // Its owner, one of the two.
  ZavDeclarativeManifold* GetDeclaration() const { return _Declaration; }
  ZavCellManifoldGroup* GetDeclarationCMG() const { return _Group; }
  // Another description of the same body has owners of its own.
  void SetOwner(const ZavManifoldParameter& same) { _Declaration = same._Declaration, _Group = same._Group; }

  bool GetHasChanged() const { return _Changed != 0; }
  bool GetHasChangedSystem() const { return _Changed == BySystem; }
  bool GetHasChangedSimilar() const { return _Changed == ByReplication; }
  bool GetActive() const { return _Active; }           // an inactive one keeps its value, which does not count
  void SetActive(bool active, int origin = ByCaller);  // nothing when callers must not edit it
  // For a value that its feature does not have yet, but could get.
  void StartInactive() {
    _Active = false;
    Accept();
  }
  bool GetEditable() const { return _Editable; }
  void SetEditable(bool editable) { _Editable = editable; }
  bool GetPropagated() const { return _Propagated; }  // its change has reached its siblings
  void SetPropagated(bool propagated) { _Propagated = propagated; }
  bool IsNewerThan(const ZavManifoldParameter& other) const { return _LastChange > other._LastChange; }

  // Which instance of a pattern stays in place: the first one, unless the pattern is edited as the mirror image of one
  // that begins elsewhere or counts the other way round.
  short GetKeptInstance() const { return _KeptInstance; }
  void SetKeptInstance(short instance) { _KeptInstance = instance; }

  // The same value of the same owner.
  bool IsSameParameter(const ZavManifoldParameter& other) const;
  // Takes over the state of another one; E_FAIL, and nothing changed, when that is not the same parameter.
  HRESULT UpdateParameter(const ZavManifoldParameter& other);
  HRESULT TakeState(const ZavManifoldParameter& like);  // the same for any value of its kind
  // Sets the value of a like one, as a copy to a repeated feature. False when it is of another kind or equal already.
  virtual bool ReplicateValue(const ZavManifoldParameter& source) = 0;
  virtual void Scale(double ratio) {}  // lengths alone
  // An edit has worked with the state that it is in now; one has failed: back to the last such state, or the first one.
  virtual void Accept() = 0;
  virtual void Restore() = 0;
  // Null when its owner is not in the factory any more.
  void WriteParameter(ZavMathStream& stream) const;
  static SharedPtr<ZavManifoldParameter> ReadParameter(ZavMathStream& stream, const ZavGeoFactory& factory);
  void Dump(ZavHoxOutput& output) const;

  // Each null when the value is of another kind.
  template <class T>
  T* GetAs() {
    return dynamic_cast<T*>(this);
  }
  template <class T>
  const T* GetAs() const {
    return dynamic_cast<const T*>(this);
  }
  ZavManifoldValue* GetAsValue();
  ZavManifoldHValue* GetAsHValue();
  ZavManifoldKeepTopValueImpl* GetAsKeepTopValue();
  ZavManifoldLiveBody* GetAsLiveBody();

 protected:
  struct State {
    int changed = 0;
    bool active = true;
  };
  State GetState() const { return {_Changed, _Active}; }
  void SetState(const State& state) { _Changed = state.changed, _Active = state.active; }
  void MarkChanged(int origin);
  virtual bool TakeValue(const ZavManifoldParameter& other) = 0;  // false for another kind of value
  virtual void WriteValue(ZavMathStream& stream) const = 0;
  virtual void DumpValue(ZavHoxOutput& output) const = 0;
  virtual void ReadValue(ZavMathStream& stream, const ZavGeoFactory& factory) = 0;

 private:
  ZavDeclarativeManifold* _Declaration;
  ZavCellManifoldGroup* _Group;
  std::string _Description;
  unsigned _Id = 0;
  int _Key, _Changed = 0;
  unsigned long _LastChange = 0;  // counted over all values
  bool _Active = true, _Editable = true, _Propagated = false;
  short _KeptInstance = 0;
};

// Under this name where the parameters of an operator are read.
using ZavManifoldBaseParameter = ZavManifoldParameter;

// A value in three generations: as the feature had it at first, before the last change, and now.
template <class T>
class ZavManifoldTypedValue : public ZavManifoldParameter {
 public:
  ZavManifoldTypedValue(int key, ZavDeclarativeManifold* declaration, const T& value,
                        ZavCellManifoldGroup* group = nullptr)
      : ZavManifoldParameter(key, declaration, group),
        _Initial(value),
        _Former(value),
        _Value(value),
        _Accepted(value) {}

  const T& GetInitialValue() const { return _Initial; }
  const T& GetFormerValue() const { return _Former; }
  const T& GetValue() const { return _Value; }
  // E_FAIL, and nothing changed, when callers must not edit it or the value is none.
  HRESULT SetValue(const T& value, int origin = ByCaller) {
    if ((origin == ByCaller && !GetEditable()) || !IsSound(value)) return E_FAIL;
    _Former = _Value;
    _Value = value;
    MarkChanged(origin);
    return S_OK;
  }
  bool ReplicateValue(const ZavManifoldParameter& source) override {
    const auto* same = source.GetAs<ZavManifoldTypedValue>();
    return same && !(same->_Value == _Value) && SetValue(same->_Value, ByReplication) == S_OK;
  }
  void Accept() override { _Accepted = _Value, _AcceptedState = GetState(); }
  void Restore() override { _Former = _Value = _Accepted, SetState(_AcceptedState); }

 protected:
  static bool IsSound(const T& value) {
    if constexpr (std::is_same_v<T, double>) return std::isfinite(value);
    return true;
  }
  bool TakeValue(const ZavManifoldParameter& other) override {
    const auto* same = other.GetAs<ZavManifoldTypedValue>();
    if (same) _Former = same->_Former, _Value = same->_Value;
    return same != nullptr;
  }
  void WriteValue(ZavMathStream& stream) const override;
  void ReadValue(ZavMathStream& stream, const ZavGeoFactory& factory) override;
  void DumpValue(ZavHoxOutput& output) const override;
  template <class Ratio>  // made only for values that can be scaled
  void ScaleValues(Ratio ratio) {
    for (T* value : {&_Initial, &_Former, &_Value, &_Accepted})
      if constexpr (std::is_same_v<T, ZavMathPoint>)
        *value = T() + (*value - T()) * ratio;
      else
        *value = *value * ratio;
  }

 private:
  T _Initial, _Former, _Value, _Accepted;
  State _AcceptedState;
};

class ZavManifoldValue : public ZavManifoldTypedValue<double> {
 public:
  using ZavManifoldTypedValue::ZavManifoldTypedValue;
  void Scale(double ratio) override;
  bool IsLength() const;
};
using ZavManifoldIntValue = ZavManifoldTypedValue<int>;
using ZavManifoldBooleanValue = ZavManifoldTypedValue<bool>;

class ZavManifoldVector : public ZavManifoldTypedValue<ZavMathVector> {
 public:
  using ZavManifoldTypedValue::ZavManifoldTypedValue;
  void Scale(double ratio) override {
    if (GetKey() != DraftDirection) ScaleValues(ratio);
  }
};

class ZavManifoldMathPoint : public ZavManifoldTypedValue<ZavMathPoint> {
 public:
  using ZavManifoldTypedValue::ZavManifoldTypedValue;
  void Scale(double ratio) override { ScaleValues(ratio); }
};

// A radius at one place along a fillet.
class ZavManifoldHValue : public ZavManifoldTypedValue<double> {
 public:
  ZavManifoldHValue(int key, ZavDeclarativeManifold* declaration, double value, ZavHVertex* at,
                    const double* slope = nullptr);
  ~ZavManifoldHValue() override;
  ZavHVertex* GetHVertex() const { return _At.get(); }
  const double* GetFirstDeriv() const { return _HasSlope ? &_Slope : nullptr; }  // null when it is free
  void Scale(double ratio) override { ScaleValues(ratio); }

 protected:
  void WriteValue(ZavMathStream& stream) const override;
  void ReadValue(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  SharedPtr<ZavHVertex> _At;
  double _Slope = 0;
  bool _HasSlope = false;
};

// One instance of a pattern, and whether it is there: 1 active, negative kinds of inactive.
class ZavPatternActivationInstanceStructure {
 public:
  ZavPatternActivationInstanceStructure(short instance = 0, int mode = 1) : _Instance(instance), _Mode(mode) {}
  short GetInstance() const { return _Instance; }
  int GetActivationMode() const { return _Mode; }
  bool operator==(const ZavPatternActivationInstanceStructure&) const = default;

 private:
  short _Instance;
  int _Mode;
};
using ZavManifoldPatternActivationInstanceValue = ZavManifoldTypedValue<ZavPatternActivationInstanceStructure>;

// A body with its features, as the reference of a pattern.
class ZavManifoldLiveBody : public ZavManifoldTypedValue<ZavLiveBody*> {
 public:
  using ZavManifoldTypedValue::ZavManifoldTypedValue;
};

// Whether one end of a stamp stays in place while its support moves.
class ZavManifoldKeepTopValueImpl : public ZavManifoldTypedValue<bool> {
 public:
  using ZavManifoldTypedValue::ZavManifoldTypedValue;
  void SetAdvancedStampData(ZavfynAdvancedStampData* data) { _Data = data; }  // stays the caller's
  ZavfynAdvancedStampData* GetAdvancedStampData() const { return _Data; }

 private:
  ZavfynAdvancedStampData* _Data = nullptr;
};
