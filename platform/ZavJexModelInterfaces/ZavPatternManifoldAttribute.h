#pragma once
#include <map>
#include <optional>
#include <string>

#include "ZavManifoldAttribute.h"
#include "ZavMathTransformation.h"

// How a pattern came about. An iso pattern is moved by edits, never taken off; its reference is not edited.
enum ZavPatternBuildingType : int {
  ZavPatternBuilding_Recognized = 0,
  ZavPatternBuilding_Created = 1,
  ZavPatternBuilding_Copied = 2,
  ZavPatternBuilding_Iso = 3,
};

// What a whole pattern is: one shape, its reference, repeated at equal steps or in free places. Carried by the group
// that holds the instances. Instances count from 0, which stands where the reference stands.
class ZavPatternManifoldSpecificationAttribute : public ZavManifoldAttribute {
 public:
  enum Type : int { Translation = 1, Rotation = 2, General = 3 };
  enum Activation : int { Active = 1, SwitchedOff = -1, OutOfSupport = -2, Missing = -3 };

  ZavPatternManifoldSpecificationAttribute(short count, const ZavMathVector& step, int buildingType);
  ZavPatternManifoldSpecificationAttribute(short count, double angle, const ZavMathLine& axis, int buildingType);
  ZavPatternManifoldSpecificationAttribute(short count, const ZavMathTransformation& step, int buildingType);
  ZavPatternManifoldSpecificationAttribute() = default;  // to be read

  int GetPatternType() const { return _Type; }
  short GetNumberOfInstances() const { return _Count; }
  void SetNumberOfInstances(short count) { _Count = count; }
  int GetPatternBuildingType() const { return _BuildingType; }
  const ZavMathTransformation& GetUnitaryTransformation() const { return _Step; }  // from one instance to the next
  const ZavMathVector& GetTranslation() const { return _Step.GetTranslation(); }   // of a pattern along a line
  double GetAngle() const { return _Angle; }                                       // of a pattern around an axis
  const ZavMathLine& GetAxis() const { return _Axis; }
  bool IsFullCircle() const;  // all around, so that it could begin anywhere
  // From the reference to an instance.
  ZavMathTransformation GetInstanceTransformation(short instance) const;
  // Of instances that do not stand in steps.
  void SetInstanceTransformation(short instance, const ZavMathTransformation& place) { _Places[instance] = place; }
  // Instances that stand in rows, one row after the other: how many there are in each. All of them in a single row.
  short GetRowLength() const;
  // Equal rows at equal steps: the way to the next instance in a row, and to the next row. Null for any other pattern.
  struct Grid {
    short rowLength;
    ZavMathVector inRow, toNextRow;
  };
  std::optional<Grid> GetGrid() const;

  int GetInstanceActivationStatus(short instance) const;
  void SetInstanceActivationStatus(short instance, int status) { _Activation[instance] = status; }
  void AddInactivatedInstance(short instance) { SetInstanceActivationStatus(instance, OutOfSupport); }

  // What the caller that made it wanted: 1 or 2, else 3.
  int GetExplicitType() const { return _ExplicitType; }
  void SetExplicitType(int type) { _ExplicitType = type; }
  // A copy of the repeated shape, for itself; its body stays the factory's. Null for a pattern without one.
  ZavLiveBody* GetReferencePattern() const { return _Reference; }
  void SetReferencePattern(ZavLiveBody* reference) { _Reference = reference; }
  bool IsPatternOfPatternBeingCreated() const { return _PatternOfPattern; }
  void SetPatternOfPatternIsBeingCreated(bool creating = true) { _PatternOfPattern = creating; }

  const char* GetName() const override { return "PatternSpecification"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  int _Type = General, _BuildingType = ZavPatternBuilding_Recognized, _ExplicitType = 3;
  short _Count = 0;
  ZavMathTransformation _Step;
  double _Angle = 0;
  ZavMathLine _Axis;
  std::map<short, int> _Activation;                // those that are not active
  std::map<short, ZavMathTransformation> _Places;  // those that are not in steps
  ZavLiveBody* _Reference = nullptr;
  bool _PatternOfPattern = false;
};

// Marks the group of one instance.
class ZavPatternManifoldAttribute : public ZavManifoldAttribute {
 public:
  explicit ZavPatternManifoldAttribute(short instance = 0) : _Instance(instance) {}
  short GetInstance() const { return _Instance; }

  const char* GetName() const override { return "PatternInstance"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  short _Instance;
};

// Marks a group inside an instance: what repeats one cell manifold of the reference.
class ZavPatternReferenceManifoldAttribute : public ZavManifoldAttribute {
 public:
  explicit ZavPatternReferenceManifoldAttribute(ZavCellManifold* reference = nullptr) : _Reference(reference) {}
  ZavCellManifold* GetReference() const { return _Reference; }

  const char* GetName() const override { return "PatternReference"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  ZavCellManifold* _Reference;
};
