#pragma once
#include <optional>
#include <vector>

#include "ZavMathAxis.h"
#include "ZavMathPlane.h"
#include "ZavRibObj.h"
#include "ZavRmbLists.h"

// A face that the solid is to have: one of its faces, or several that were meant to be one, all around an axis, too.
// Knows the geometry that these measure, and moves it to what the analyses propose and what the face rests on.
class ZavSpcRmbFac : public ZavRmbObj {
 public:
  ZavSpcRmbFac(ZavRmbContainer* container, ZavTopRmbFac* first);

  // --- Its pieces -----------------------------------------------------------------------------------------------
  void AddFace(ZavTopRmbFac* face);
  const ZavListPtrZavTopRmbFac& GetFaces() const { return _Faces; }
  bool IsMultiFace() const { return _Faces.Size() > 1; }
  void ChooseSeed();
  ZavTopRmbFac* GetSeed() const { return _Seed; }  // the largest piece
  bool IsExcluded() const;                         // the caller wants one of the pieces to stay as it is
  bool IsPlane() const;
  bool IsCylinder() const;
  bool IsCone() const;
  bool IsSphere() const;
  bool IsTorus() const;
  double GetArea() const;

  // --- Its borders. Edges between pieces are left out -----------------------------------------------------------
  void BuildEdgeSpecs();  // one for each neighbour
  const ZavListPtrZavSpcRmbEdg& GetEdgeSpecs() const { return _EdgeSpecs; }

  // --- Its geometry ---------------------------------------------------------------------------------------------
  ZavMathPlane GetPlane() const;  // of a plane: that of the largest piece, in every mode
  const ZavMathDirection& GetAxisDirection();
  const ZavMathPoint& GetOrigin();  // centre, or a point of the axis beside the face
  double GetRadius();               // of a cylinder or sphere
  double GetMajorRadius();          // of a torus
  double GetMinorRadius();          // of its tube
  bool IsSwitched() const { return _Switched; }

  // What the analyses propose, with the area that speaks for it.
  void AddDirectionCandidate(double weight, const ZavMathDirection& direction);
  void AddDimensionCandidate(double weight, double radius, bool binds);  // binds: however small the difference is
  // Takes over what was proposed, or, for a face that rests on others, makes it touch them. True when it moved.
  bool Switch();
  struct Geometry {
    ZavMathDirection direction;
    ZavMathPoint origin;
    double radius = 0, minorRadius = 0;  // minor: of a torus' tube
  };
  Geometry GetGeometry() { return Measured(); }

  // --- What it rests on -----------------------------------------------------------------------------------------
  void AddSupport(ZavSpcRmbFac* support);  // parts of one plane or cylinder count once
  // True when it found the level in this round: 0 without supports, else one above the highest support.
  bool ComputeLevel();
  int GetLevel() const { return _Level; }  // -1 until known

 private:
  struct Candidate {
    double weight;
    ZavMathVector value;  // a radius stands in X
  };
  static ZavMathVector Mean(const std::vector<Candidate>& candidates, const ZavMathVector* along = nullptr);

  Geometry& Measured();
  Geometry Measure() const;
  Geometry BetweenPlanes(double radius);
  Geometry OnCylinder(double tube);
  ZavMathPoint MeetingOfAxes();
  bool IsFarFrom(const Geometry& next);
  bool Matters(double difference) const;
  bool SwitchDirection(const ZavMathDirection& direction);
  bool SwitchRadius(double& radius, double next, const char* name);
  bool SwitchToCandidates();
  bool SwitchBetweenPlanes();
  bool SwitchOnCylinder();
  bool SwitchAlongAxes();
  bool SwitchOrigin(const ZavMathPoint& origin);
  double GetProposedRadius();
  ZavListPtrZavTopRmbFac GetMeasuredFaces() const;  // narrow pieces tell little, unless all are

  ZavListPtrZavTopRmbFac _Faces;
  ZavTopRmbFac* _Seed;
  ZavListPtrZavSpcRmbEdg _EdgeSpecs;
  std::optional<Geometry> _Geometry;
  std::vector<Candidate> _Directions, _Dimensions;
  bool _RadiusBinds = false;
  ZavListPtrZavSpcRmbFac _Supports;
  int _Level = -1;
  bool _Switched = false;
};
