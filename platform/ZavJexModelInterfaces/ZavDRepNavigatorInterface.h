#pragma once
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavManifoldNavigator.h"

class ZavSoftwareConfiguration;

// A fillet, a corner of fillets, a chamfer or a draft.
class ZavManifoldRibbonNavigatorInterface : public ZavManifoldNavigator {
 public:
  enum Type : int { Fillet = 1, FilletCorner = 2, Chamfer = 3, Draft = 4 };

  explicit ZavManifoldRibbonNavigatorInterface(ZavDeclarativeManifold* feature)
      : ZavManifoldNavigator(feature), _Feature(feature) {}
  const ZavManifoldRibbonNavigatorInterface* GetAsRibbonNavigatorInterface() const override { return this; }

  int GetType() const;
  ZavDeclarativeManifold* GetDeclarativeManifold() const { return _Feature; }
  void GetCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;
  bool GetRadius(double& radius) const;  // of a fillet with one radius
  bool GetSupports(ZavListPtrZavCellManifold& first,
                   ZavListPtrZavCellManifold& second) const;  // of a fillet or chamfer

 private:
  ZavDeclarativeManifold* _Feature;
};

// What extruded and turned features have in common.
class ZavFormNavigator {
 public:
  explicit ZavFormNavigator(const ZavFormManifoldAttribute::Form& form) : _Form(form) {}
  const ZavMathLine& GetAxis() const { return _Form.axis; }  // from the contour into the feature
  double GetDepth() const { return _Form.depth; }
  void GetExtrusionFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.walls); }
  void GetExtrusionSupports(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.supports); }
  void GetExtrusionExits(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.exits); }
  void GetExtrusionEnds(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.ends); }
  void GetTransitionFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.transitions); }
  // The border where it begins, and whether that lies in one plane. Closed, unless the feature runs out at a side.
  void GetContourEdges(ZavListPtrZavEdge& edges, bool& planar) const;
  void GetLateralFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.limits); }
  const ZavFormManifoldAttribute::Form& GetForm() const { return _Form; }

 protected:
  const ZavFormManifoldAttribute::Form& _Form;
};

class ZavHoleNavigator : public ZavFormNavigator, public ZavCellManifoldHoleNavigatorInterface {
 public:
  using ZavFormNavigator::GetAxis;
  using ZavFormNavigator::ZavFormNavigator;
  HRESULT GetAxis(ZavMathLine& axis, double& length) const override {
    return axis = _Form.axis, length = _Form.depth, S_OK;
  }
  HRESULT GetDiameterAndDepth(double& diameter, double& depth) const override {
    return diameter = GetDiameter(), depth = _Form.depth, S_OK;
  }
  ZavDeclarativeType GetDeclarativeType() const;
  ZavHoleClogType GetClogType() const;
  double GetDiameter() const { return _Form.radii.empty() ? 0 : 2 * _Form.radii.front(); }
  double GetSecondDiameter() const { return _Form.radii.empty() ? 0 : 2 * _Form.radii.back(); }  // the largest one
  double GetSinkDiameter() const;  // of the widest countersink or bevel at its ends, 0 without one
  bool IsThrough() const { return !_Form.exits.IsEmpty(); }
};

class ZavCellManifoldPadPocketNavigatorInterface : public ZavFormNavigator {
 public:
  enum Type : int { Pad = 1, Pocket = 2 };
  using ZavFormNavigator::ZavFormNavigator;
  int GetPadPocketType() const { return _Form.AddsMaterial() ? Pad : Pocket; }
  const ZavMathDirection& GetExtrusionDirectionForApp() const { return _Form.axis.GetDirection(); }
  double GetDraftAngle() const { return _Form.angle; }  // by which all its sides lean inwards; 0 where they do not
};

// A slot, step or bevel. Its lateral faces are those into which it opens at the side.
class ZavCellManifoldNotchNavigatorInterface : public ZavFormNavigator {
 public:
  using ZavFormNavigator::ZavFormNavigator;
  const ZavMathDirection& GetExtrusionDirection() const { return _Form.axis.GetDirection(); }
};

// A pocket with two straight walls and round ends.
class ZavCellManifoldSlotNavigatorInterface : public ZavFormNavigator {
 public:
  using ZavFormNavigator::ZavFormNavigator;
  double GetWidth() const { return 2 * _Form.radii.front(); }  // between the straight walls
  double GetLength() const { return 2 * _Form.radii.back(); }  // from tip to tip
  bool IsBlind() const { return _Form.exits.IsEmpty(); }
};

// Lettering or a mark on a face.
class ZavCellManifoldLogoNavigatorInterface : public ZavFormNavigator {
 public:
  using ZavFormNavigator::ZavFormNavigator;
  double GetHeight() const { return _Form.depth; }            // above the face, or below it
  double GetSize() const { return 2 * _Form.radii.front(); }  // the greatest extent along it
};

class ZavCellManifoldShaftsAndGroovesNavigatorInterface : public ZavFormNavigator {
 public:
  enum Type : int { Shaft = 1, Groove = 2 };
  using ZavFormNavigator::ZavFormNavigator;
  int GetType() const { return _Form.AddsMaterial() ? Shaft : Groove; }
  double GetAngle() const;  // in degrees
  void GetRevolutionFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.walls); }
  void GetCapFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.ends); }
  void GetLimitFaces(ZavListPtrZavCellManifold& manifolds) const { manifolds.AppendIfAbsent(_Form.limits); }
};

// A feature of several faces. At most one of the views answers.
class ZavCellManifoldGroupNavigator : public ZavManifoldNavigator {
 public:
  explicit ZavCellManifoldGroupNavigator(ZavCellManifoldGroup* group);
  const ZavCellManifoldGroupNavigator* GetAsGroupNavigator() const override { return this; }
  ZavCellManifoldGroup* GetCellManifoldGroup() const { return _Group; }
  void GetCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const override;

  ZavHoleNavigator* GetAsHoleNavigatorInterface() const { return _Hole.get(); }
  const ZavCellManifoldPadPocketNavigatorInterface* GetAsPadPocketNavigatorInterface() const {
    return _PadPocket.get();
  }
  const ZavCellManifoldShaftsAndGroovesNavigatorInterface* GetAsShaftsAndGroovesNavigatorInterface() const {
    return _Turned.get();
  }
  const ZavCellManifoldNotchNavigatorInterface* GetAsNotchNavigatorInterface() const { return _Notch.get(); }
  const ZavCellManifoldSlotNavigatorInterface* GetAsSlotNavigatorInterface() const { return _Slot.get(); }
  const ZavCellManifoldLogoNavigatorInterface* GetAsLogoNavigatorInterface() const { return _Logo.get(); }

 private:
  ZavCellManifoldGroup* _Group;
  std::unique_ptr<ZavHoleNavigator> _Hole;
  std::unique_ptr<ZavCellManifoldNotchNavigatorInterface> _Notch;
  std::unique_ptr<ZavCellManifoldPadPocketNavigatorInterface> _PadPocket;
  std::unique_ptr<ZavCellManifoldSlotNavigatorInterface> _Slot;
  std::unique_ptr<ZavCellManifoldLogoNavigatorInterface> _Logo;
  std::unique_ptr<ZavCellManifoldShaftsAndGroovesNavigatorInterface> _Turned;
};

// Entry to the features of a body that were recognised (`ZavBToD_BdgAdv.h`), always in the same order.
//
//   const auto navigator = ZavPJexCreateDRepNavigatorInterface(configuration, body);
//   for (const auto& group : navigator->GetGroupNavigators())
//     if (const auto* hole = group->GetAsHoleNavigatorInterface()) ...
class ZavDRepNavigatorInterface {
 public:
  using Ribbons = std::vector<std::unique_ptr<ZavManifoldRibbonNavigatorInterface>>;
  using Groups = std::vector<std::unique_ptr<ZavCellManifoldGroupNavigator>>;

  explicit ZavDRepNavigatorInterface(ZavLiveBody* liveBody) : _Live(liveBody) {}
  Ribbons GetManifoldRibbonNavigatorsItf() const { return RibbonsOf(false); }  // fillets, their corners, chamfers
  Ribbons GetDraftManifoldNavigatorsItf() const { return RibbonsOf(true); }
  Groups GetGroupNavigators() const;

 private:
  Ribbons RibbonsOf(bool drafts) const;
  ZavLiveBody* _Live;
};

// Null for a body without declarative representation.
std::unique_ptr<ZavDRepNavigatorInterface> ZavPJexCreateDRepNavigatorInterface(
    const ZavSoftwareConfiguration* configuration, const ZavBody* body);
