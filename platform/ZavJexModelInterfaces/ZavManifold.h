#pragma once
#include <optional>
#include <vector>

#include "ZavCell.h"
#include "ZavMathDirection.h"
#include "ZavMathPlane.h"

class ZavBoneChamfer;
class ZavBoneFillet;
class ZavButtonManifold;
class ZavDeclarativeManifold;
class ZavDraftManifold;
class ZavJointFillet;
class ZavLiveBody;
class ZavMathTransformation;

using ZavListPtrZavManifold = ZavListPtr<class ZavManifold>;
using ZavListPtrZavCellManifold = ZavListPtr<class ZavCellManifold>;
using ZavListPtrZavDeclarativeManifold = ZavListPtr<ZavDeclarativeManifold>;

// What the declarative representation of a body is made of: cell manifolds, declarative manifolds and groups. An object
// that an edit does not touch is shared by the old and the new body's representation.
class ZavManifold : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Manifold;

 protected:
  using ZavGeometry::ZavGeometry;
};

// One or more cells of one dimension that act as one element: the halves of a hole, the pieces of a plane that was
// split. Who picks one picks all.
class ZavCellManifold : public ZavManifold {
 public:
  static constexpr int TypeId = ZavTypeId_CellManifold;
  ZavCellManifold(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCell& cells);
  int GetType() const override { return TypeId; }

  int GetDimension() const;
  const ZavListPtrZavCell& GetCells() const { return _Cells; }
  void GetCells(ZavListPtrZavCell& cells) const { cells.Append(_Cells); }
  void GetFaces(ZavListPtrZavFace& faces) const;
  ZavMathBox GetBoundingBox() const;
  // The feature that it is a part of; null for a cell outside every feature.
  ZavDeclarativeManifold* GetDeclarativeManifold() const { return _DeclarativeManifold; }

 private:
  friend class ZavDeclarativeManifold;
  ZavListPtrZavCell _Cells;
  ZavDeclarativeManifold* _DeclarativeManifold = nullptr;
};

// The declared meaning of faces: a canonical surface, a fillet, a chamfer, a draft, a button.
class ZavDeclarativeManifold : public ZavManifold {
 public:
  static constexpr int TypeId = ZavTypeId_DeclarativeManifold;
  ZavDeclarativeManifold(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds);
  ~ZavDeclarativeManifold() override;

  const ZavListPtrZavCellManifold& GetCellManifolds() const { return _CellManifolds; }
  void GetFaces(ZavListPtrZavFace& faces) const;
  // Every manifold that its definition refers to: supports of a fillet, neutral faces of a draft.
  virtual void GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {}
  // The same meaning on other cell manifolds: `images` is parallel to GetCellManifolds and then
  // GetContextCellManifolds, each with none, one or several images. Null when nothing is left of it.
  virtual std::unique_ptr<ZavDeclarativeManifold> CreateImage(
      ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const = 0;
  // Directions and lengths follow a body that is moved or scaled as a whole.
  virtual void Transform(const ZavMathTransformation& transformation) {}

  // Each null when it is of another kind.
  ZavBoneFillet* GetAsBoneFillet();
  ZavJointFillet* GetAsJointFillet();
  ZavBoneChamfer* GetAsBoneChamfer();
  ZavDraftManifold* GetAsDraftManifold();
  bool IsContextual() const { return IsATypeOf(ZavTypeId_ContextualManifold); }

 private:
  ZavListPtrZavCellManifold _CellManifolds;
};

// Plane, cylinder, cone, torus or sphere; also behind free-form surfaces.
class ZavCanonicManifold : public ZavDeclarativeManifold {
 public:
  static constexpr int TypeId = ZavTypeId_CanonicManifold;
  ZavCanonicManifold(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds,
                     int type, const ZavMathAxis& axis, double radius = 0, double secondValue = 0);
  // What the faces are; null when they are of no simple kind.
  static std::unique_ptr<ZavCanonicManifold> Describe(ZavGeoFactory* factory,
                                                      const ZavListPtrZavCellManifold& cellManifolds);
  int GetType() const override { return _Type; }
  std::unique_ptr<ZavDeclarativeManifold> CreateImage(ZavGeoFactory*,
                                                      const std::vector<ZavListPtrZavCellManifold>&) const override;

  bool IsPlane() const { return _Type == ZavTypeId_PlaneManifold; }
  bool IsAxial() const { return _Type == ZavTypeId_AxialManifold; }  // cylinder, cone, torus
  bool IsSphere() const { return _Type == ZavTypeId_SphereManifold; }
  // Third direction: normal or axis of revolution. Starts at the centre of a sphere or torus and at the apex of a cone.
  const ZavMathAxis& GetAxis() const { return _Axis; }
  double GetRadius() const { return _Radius; }            // 0 of a plane and a cone
  double GetSecondValue() const { return _SecondValue; }  // half angle of a cone, minor radius of a torus
  // Of a sphere: off where somebody has said that the cap is no button.
  bool MayBeButton() const { return _MayBeButton; }
  void SetMayBeButton(bool may) { _MayBeButton = may; }

 private:
  int _Type;
  ZavMathAxis _Axis;
  double _Radius, _SecondValue;
  bool _MayBeButton = true;
};

// A feature that rests on its neighbours.
class ZavContextualManifold : public ZavDeclarativeManifold {
 public:
  static constexpr int TypeId = ZavTypeId_ContextualManifold;
  using ZavDeclarativeManifold::ZavDeclarativeManifold;
  ZavDeclarativeManifold* GetInputManifold() { return this; }
};

// One ribbon of a fillet: a strip rolled between two sides.
class ZavBoneFillet : public ZavContextualManifold {
 public:
  static constexpr int TypeId = ZavTypeId_BoneFillet;
  // One radius where it changes: at a position along the ribbon, 0 to 1, which is at this point.
  struct LocalRadius {
    double position, radius;
    ZavMathPoint at;
  };
  struct Definition {
    ZavListPtrZavCellManifold firstSupports, secondSupports;
    ZavListPtrZavCellManifold over;       // fillets that it runs over, because they were there before
    double radius = 0;                    // the largest one when it varies
    std::vector<LocalRadius> localRadii;  // empty for a constant fillet
    int kind = 1;                         // 1 between two sides, 2 tritangent: replaces the whole face between them
    short convexity = 0;                  // 1 a rounded outer edge, -1 a filled inner corner
    int radiusType = 0, sectionType = 0;
    double sectionParameter = 0;
  };

  ZavBoneFillet(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds,
                Definition definition);
  int GetType() const override { return TypeId; }
  void GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;
  std::unique_ptr<ZavDeclarativeManifold> CreateImage(ZavGeoFactory*,
                                                      const std::vector<ZavListPtrZavCellManifold>&) const override;
  void Transform(const ZavMathTransformation& transformation) override;

  const Definition& GetDefinition() const { return _Definition; }
  double GetRadius() const { return _Definition.radius; }
  bool WasBuiltAfter(const ZavBoneFillet* other) const;  // known only of fillets that touch
  bool IsConstant() const { return _Definition.localRadii.empty(); }
  void SetLocalRadii(std::vector<LocalRadius> radii) { _Definition.localRadii = std::move(radii); }
  int GetKind() const { return _Definition.kind; }
  void GetSupports(ZavListPtrZavCellManifold& first, ZavListPtrZavCellManifold& second) const {  // replaces both
    first = _Definition.firstSupports, second = _Definition.secondSupports;
  }
  // Corner patches at its ends.
  void GetJoints(const ZavLiveBody* liveBody, ZavListPtr<ZavJointFillet>& joints) const;

 private:
  Definition _Definition;
};

// The corner patch where ribbons meet. The bones with the highest type are those that the corner belongs to.
class ZavJointFillet : public ZavContextualManifold {
 public:
  static constexpr int TypeId = ZavTypeId_JointFillet;
  ZavJointFillet(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds,
                 const ZavListPtrZavCellManifold& bones, const std::vector<int>& types,
                 const ZavListPtrZavCellManifold& others = {});
  int GetType() const override { return TypeId; }
  void GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;
  std::unique_ptr<ZavDeclarativeManifold> CreateImage(ZavGeoFactory*,
                                                      const std::vector<ZavListPtrZavCellManifold>&) const override;

  void GetAdjacentBones(ZavListPtrZavCellManifold& bones, std::vector<int>& types) const {  // replaces both
    bones = _Bones, types = _Types;
  }
  void GetAdjacentOthers(ZavListPtrZavCellManifold& others) const { others = _Others; }  // replaces it

 private:
  ZavListPtrZavCellManifold _Bones, _Others;
  std::vector<int> _Types;
};

// One ribbon of a chamfer. Type 0: two lengths; 2: length and angle (degrees); 8: approximate.
class ZavBoneChamfer : public ZavContextualManifold {
 public:
  static constexpr int TypeId = ZavTypeId_BoneChamfer;
  struct Definition {
    ZavListPtrZavCellManifold firstSupports, secondSupports;
    int type = 0;
    double firstValue = 0, secondValue = 0;
    short convexity = 0;
  };

  ZavBoneChamfer(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds,
                 Definition definition);
  int GetType() const override { return TypeId; }
  void GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;
  std::unique_ptr<ZavDeclarativeManifold> CreateImage(ZavGeoFactory*,
                                                      const std::vector<ZavListPtrZavCellManifold>&) const override;
  void Transform(const ZavMathTransformation& transformation) override;

  const Definition& GetDefinition() const { return _Definition; }
  void GetSupports(ZavListPtrZavCellManifold& first, ZavListPtrZavCellManifold& second) const {  // replaces both
    first = _Definition.firstSupports, second = _Definition.secondSupports;
  }
  void SwapSides();  // of two lengths; another chamfer stays as it is

 private:
  Definition _Definition;
};

// Faces that lean against a pulling direction, hinged on neutral faces. The angle is signed, in radians.
class ZavDraftManifold : public ZavContextualManifold {
 public:
  static constexpr int TypeId = ZavTypeId_DraftManifold;
  ZavDraftManifold(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& draftedFaces,
                   const ZavListPtrZavCellManifold& neutralFaces, const ZavMathDirection& pulling, double angle);
  int GetType() const override { return TypeId; }
  void GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;
  std::unique_ptr<ZavDeclarativeManifold> CreateImage(ZavGeoFactory*,
                                                      const std::vector<ZavListPtrZavCellManifold>&) const override;
  void Transform(const ZavMathTransformation& transformation) override;

  const ZavListPtrZavCellManifold& GetNeutralCellManifolds() const { return _Neutral; }
  void SetNeutralCellManifolds(const ZavListPtrZavCellManifold& neutral) { _Neutral = neutral; }
  // In place of neutral faces, where it is hinged on a plane.
  const std::optional<ZavMathPlane>& GetNeutralPlane() const { return _NeutralPlane; }
  void SetNeutralPlane(const std::optional<ZavMathPlane>& plane) { _NeutralPlane = plane; }
  const ZavMathDirection& GetPullingDirection() const { return _Pulling; }
  double GetDraftAngle() const { return _Angle; }

  // How its faces stood before they were drafted, as an angle against a direction; not always known.
  struct Undrafted {
    ZavMathDirection direction;
    double angle = 0;
  };
  const std::optional<Undrafted>& GetUndrafted() const { return _Undrafted; }
  void SetUndrafted(const std::optional<Undrafted>& undrafted) { _Undrafted = undrafted; }

 private:
  ZavListPtrZavCellManifold _Neutral;
  ZavMathDirection _Pulling;
  double _Angle;
  std::optional<Undrafted> _Undrafted;
  std::optional<ZavMathPlane> _NeutralPlane;
};
