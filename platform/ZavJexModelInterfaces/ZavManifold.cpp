/*
 * Ties the cells of a body to their meaning as surface, fillet, chamfer or draft, and carries that
 * meaning over to another body. Constructing a declarative manifold points its cell manifolds back
 * at it; destroying it clears the pointers that still lead to it. CreateImage reads one flat list
 * of images, own cell manifolds first and then those of GetContextCellManifolds in the same order,
 * so the two methods of a class must change together. Transform is a separate step that adapts
 * stored lengths, points and directions in place.
 */
#include "ZavManifold.h"

#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"

// --- Cell manifold ----------------------------------------------------------------------------------------------

ZavCellManifold::ZavCellManifold(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCell& cells)
    : ZavManifold(factory, tag), _Cells(cells) {}

int ZavCellManifold::GetDimension() const {
  // Lists count from 1. The cells share one dimension, so the first answers for all; an empty
  // manifold gives -1.
  return _Cells.Size() > 0 ? _Cells[1]->GetDimension() : -1;
}

void ZavCellManifold::GetFaces(ZavListPtrZavFace& faces) const {
  for (ZavCell* cell : _Cells)
    if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
}

ZavMathBox ZavCellManifold::GetBoundingBox() const {
  ZavMathBox box;
  for (const ZavCell* cell : _Cells) box.AddInside(cell->GetBoundingBox());
  return box;
}

// --- Declarative manifolds --------------------------------------------------------------------------------------

ZavDeclarativeManifold::ZavDeclarativeManifold(ZavGeoFactory* factory, unsigned long tag,
                                               const ZavListPtrZavCellManifold& cellManifolds)
    : ZavManifold(factory, tag), _CellManifolds(cellManifolds) {
  // A cell manifold has one meaning at a time: a later declarative manifold on it takes this
  // pointer over from an earlier one.
  for (ZavCellManifold* each : _CellManifolds) each->_DeclarativeManifold = this;
}

// An image built on the same cell manifold has already taken the pointer over, so only pointers
// that still lead here are cleared.
ZavDeclarativeManifold::~ZavDeclarativeManifold() {
  for (ZavCellManifold* each : _CellManifolds)
    if (each->_DeclarativeManifold == this) each->_DeclarativeManifold = nullptr;
}

void ZavDeclarativeManifold::GetFaces(ZavListPtrZavFace& faces) const {
  for (const ZavCellManifold* each : _CellManifolds) each->GetFaces(faces);
}

ZavBoneFillet* ZavDeclarativeManifold::GetAsBoneFillet() {
  return ZavCast<ZavBoneFillet>(this);
}
ZavJointFillet* ZavDeclarativeManifold::GetAsJointFillet() {
  return ZavCast<ZavJointFillet>(this);
}
ZavBoneChamfer* ZavDeclarativeManifold::GetAsBoneChamfer() {
  return ZavCast<ZavBoneChamfer>(this);
}
ZavDraftManifold* ZavDeclarativeManifold::GetAsDraftManifold() {
  return ZavCast<ZavDraftManifold>(this);
}

// The factor for lengths, without its sign: scaling by -2 gives 2, so a radius stays positive.
// What is no scaling gives 1 and leaves lengths alone.
static double LengthRatio(const ZavMathTransformation& transformation) {
  ZavMathPoint centre;
  double ratio = 1;
  return transformation.IsScaling(centre, ratio) ? std::abs(ratio) : 1;
}

// Hands out the images of a definition's lists, one list after the other.
namespace {
// Keeps a reference, so the vector must outlive it. The order of the calls to Next decides which
// entries a list gets.
class Images {
 public:
  explicit Images(const std::vector<ZavListPtrZavCellManifold>& images) : _Images(images) {}

  // Here count is the number of old cell manifolds, not of images: two entries with images A and
  // A, B give the list A, B and move on by two.
  ZavListPtrZavCellManifold Next(int count) {
    ZavListPtrZavCellManifold list;
    // An entry without images still uses up its place, which keeps the later lists aligned.
    for (int i = 0; i < count && _Next < _Images.size(); ++i, ++_Next)
      for (ZavCellManifold* image : _Images[_Next]) list.AppendIfAbsent(image);
    return list;
  }

 private:
  const std::vector<ZavListPtrZavCellManifold>& _Images;
  size_t _Next = 0;
};
}  // namespace

ZavCanonicManifold::ZavCanonicManifold(ZavGeoFactory* factory, unsigned long tag,
                                       const ZavListPtrZavCellManifold& cellManifolds, int type,
                                       const ZavMathAxis& axis, double radius, double secondValue)
    : ZavDeclarativeManifold(factory, tag, cellManifolds),
      _Type(type),
      _Axis(axis),
      _Radius(radius),
      _SecondValue(secondValue) {}

// Judges by the first cell of the first cell manifold alone, which must therefore hold a cell and
// speak for the rest. Null for an empty list, a cell that is no face or a surface without an axis
// system.
std::unique_ptr<ZavCanonicManifold> ZavCanonicManifold::Describe(ZavGeoFactory* factory,
                                                                 const ZavListPtrZavCellManifold& cellManifolds) {
  ZavFace* face = cellManifolds.IsEmpty() ? nullptr : cellManifolds[1]->GetCells()[1]->GetAsFace();
  const ZavSurface* surface = face ? face->GetSurface() : nullptr;
  ZavMathAxis axis;
  if (!surface || !surface->GetAxisSystem(axis)) return nullptr;
  double radius = 0, second = 0;
  int type = ZavTypeId_AxialManifold;
  ZavMathPoint apex;
  switch (surface->GetCanonicalType()) {
    case ZavTypeId_Plane:
      type = ZavTypeId_PlaneManifold;
      break;
    case ZavTypeId_Sphere:
      type = ZavTypeId_SphereManifold;
      // A sphere needs a radius as well, so it shares the call below; a cylinder keeps the axial
      // type.
      [[fallthrough]];
    case ZavTypeId_Cylinder:
      surface->GetRadius(radius);
      break;
    case ZavTypeId_Torus:
      surface->GetTorus(radius, second);
      break;
    case ZavTypeId_Cone:
      // The radius stays 0; the half angle becomes the second value and the axis is moved to start
      // at the apex.
      if (surface->GetCone(apex, second)) axis.SetOrigin(apex);
      break;
    default:
      return nullptr;
  }
  return std::make_unique<ZavCanonicManifold>(factory, 0, cellManifolds, type, axis, radius, second);
}

// The faces may have moved, so they are asked again.
std::unique_ptr<ZavDeclarativeManifold> ZavCanonicManifold::CreateImage(
    ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const {
  auto image = Describe(factory, Images(images).Next(GetCellManifolds().Size()));
  // Describe leaves this flag at its default, true, so a decision against a button would be lost
  // without the copy.
  if (image) image->SetMayBeButton(_MayBeButton);
  return image;
}

ZavBoneFillet::ZavBoneFillet(ZavGeoFactory* factory, unsigned long tag, const ZavListPtrZavCellManifold& cellManifolds,
                             Definition definition)
    : ZavContextualManifold(factory, tag, cellManifolds), _Definition(std::move(definition)) {}

void ZavBoneFillet::GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.Append(_Definition.firstSupports);
  cellManifolds.Append(_Definition.secondSupports);
  cellManifolds.Append(_Definition.over);
}

bool ZavBoneFillet::WasBuiltAfter(const ZavBoneFillet* other) const {
  // One cell manifold shared with the list of fillets it runs over is enough.
  return other && !_Definition.over.Intersection(other->GetCellManifolds()).IsEmpty();
}

std::unique_ptr<ZavDeclarativeManifold> ZavBoneFillet::CreateImage(
    ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const {
  Images next(images);
  const ZavListPtrZavCellManifold own = next.Next(GetCellManifolds().Size());
  // Without faces of its own the fillet has ended. Lost supports do not end it; their list just
  // gets shorter or empty.
  if (own.Size() == 0) return nullptr;
  Definition definition = _Definition;
  // The counts come from the old definition. With 1 own manifold, 2 first supports and 1 second
  // support, these lists take entries 1 to 2 and 3, counted from 0, and over starts at 4.
  definition.firstSupports = next.Next(_Definition.firstSupports.Size());
  definition.secondSupports = next.Next(_Definition.secondSupports.Size());
  definition.over = next.Next(_Definition.over.Size());
  return std::make_unique<ZavBoneFillet>(factory, 0, own, std::move(definition));
}

// Lying next to a corner is not enough: the joint must also name one of this fillet's cell
// manifolds among its bones. Appends to the list, and adds nothing without a live body.
void ZavBoneFillet::GetJoints(const ZavLiveBody* liveBody, ZavListPtr<ZavJointFillet>& joints) const {
  if (!liveBody) return;
  ZavListPtrZavCellManifold neighbours;
  liveBody->GetCellManifoldsNeighbourhood(GetCellManifolds(), neighbours);
  for (ZavCellManifold* neighbour : neighbours) {
    ZavDeclarativeManifold* meaning = neighbour->GetDeclarativeManifold();
    ZavJointFillet* joint = meaning ? meaning->GetAsJointFillet() : nullptr;
    if (!joint) continue;
    ZavListPtrZavCellManifold bones;
    std::vector<int> types;
    joint->GetAdjacentBones(bones, types);
    for (ZavCellManifold* own : GetCellManifolds())
      if (bones.Contains(own)) joints.AppendIfAbsent(joint);
  }
}

ZavJointFillet::ZavJointFillet(ZavGeoFactory* factory, unsigned long tag,
                               const ZavListPtrZavCellManifold& cellManifolds, const ZavListPtrZavCellManifold& bones,
                               const std::vector<int>& types, const ZavListPtrZavCellManifold& others)
    : ZavContextualManifold(factory, tag, cellManifolds), _Bones(bones), _Others(others), _Types(types) {}

void ZavJointFillet::GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.Append(_Bones);
  cellManifolds.Append(_Others);
}

std::unique_ptr<ZavDeclarativeManifold> ZavJointFillet::CreateImage(
    ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const {
  Images next(images);
  const ZavListPtrZavCellManifold own = next.Next(GetCellManifolds().Size());
  if (own.Size() == 0) return nullptr;
  ZavListPtrZavCellManifold bones;
  std::vector<int> types;
  // Bones are fetched one entry at a time so that images inherit the type of their bone and both
  // lists stay parallel. Types 1, 3 with images A, B and B give bones A, B with types 1, 1: the
  // first type wins.
  for (int type : _Types)
    for (ZavCellManifold* bone : next.Next(1))
      if (!bones.Contains(bone)) bones.Append(bone), types.push_back(type);
  // The loop used one entry per type, so types and bones must be equal in number for the others to
  // start at the right entry.
  return std::make_unique<ZavJointFillet>(factory, 0, own, bones, types, next.Next(_Others.Size()));
}

ZavBoneChamfer::ZavBoneChamfer(ZavGeoFactory* factory, unsigned long tag,
                               const ZavListPtrZavCellManifold& cellManifolds, Definition definition)
    : ZavContextualManifold(factory, tag, cellManifolds), _Definition(std::move(definition)) {}

void ZavBoneChamfer::GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.Append(_Definition.firstSupports);
  cellManifolds.Append(_Definition.secondSupports);
}

std::unique_ptr<ZavDeclarativeManifold> ZavBoneChamfer::CreateImage(
    ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const {
  Images next(images);
  const ZavListPtrZavCellManifold own = next.Next(GetCellManifolds().Size());
  if (own.Size() == 0) return nullptr;
  Definition definition = _Definition;
  definition.firstSupports = next.Next(_Definition.firstSupports.Size());
  definition.secondSupports = next.Next(_Definition.secondSupports.Size());
  return std::make_unique<ZavBoneChamfer>(factory, 0, own, std::move(definition));
}

ZavDraftManifold::ZavDraftManifold(ZavGeoFactory* factory, unsigned long tag,
                                   const ZavListPtrZavCellManifold& draftedFaces,
                                   const ZavListPtrZavCellManifold& neutralFaces, const ZavMathDirection& pulling,
                                   double angle)
    : ZavContextualManifold(factory, tag, draftedFaces), _Neutral(neutralFaces), _Pulling(pulling), _Angle(angle) {}

void ZavDraftManifold::GetContextCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.Append(_Neutral);
}

std::unique_ptr<ZavDeclarativeManifold> ZavDraftManifold::CreateImage(
    ZavGeoFactory* factory, const std::vector<ZavListPtrZavCellManifold>& images) const {
  Images next(images);
  const ZavListPtrZavCellManifold own = next.Next(GetCellManifolds().Size());
  if (own.Size() == 0) return nullptr;
  auto image = std::make_unique<ZavDraftManifold>(factory, 0, own, next.Next(_Neutral.Size()), _Pulling, _Angle);
  // The constructor does not take these two optional values, so the image would lose them without
  // these calls.
  image->SetUndrafted(_Undrafted);
  image->SetNeutralPlane(_NeutralPlane);
  return image;
}

void ZavBoneFillet::Transform(const ZavMathTransformation& transformation) {
  const double ratio = LengthRatio(transformation);
  _Definition.radius *= ratio;
  // The position is a share of the ribbon and stays, while the point follows the whole
  // transformation, even where the ratio is 1.
  for (LocalRadius& local : _Definition.localRadii) local.radius *= ratio, local.at = transformation * local.at;
}

void ZavBoneChamfer::SwapSides() {
  constexpr int LengthAndAngle = 2;
  // The second value is an angle here; a swap would put degrees where a length is read.
  if (_Definition.type == LengthAndAngle) return;
  std::swap(_Definition.firstSupports, _Definition.secondSupports);
  std::swap(_Definition.firstValue, _Definition.secondValue);
}

void ZavBoneChamfer::Transform(const ZavMathTransformation& transformation) {
  constexpr int LengthAndAngle = 2;
  _Definition.firstValue *= LengthRatio(transformation);
  // An angle does not grow with the body: scaling by 2 turns 3 and 45 of type 2 into 6 and 45, but
  // 3 and 5 of type 0 into 6 and 10.
  if (_Definition.type != LengthAndAngle) _Definition.secondValue *= LengthRatio(transformation);
}

// The angles stay as they are, because the directions they are measured against turn with the
// body.
void ZavDraftManifold::Transform(const ZavMathTransformation& transformation) {
  _Pulling = transformation * _Pulling;
  if (_Undrafted) _Undrafted->direction = transformation * _Undrafted->direction;
  if (_NeutralPlane) _NeutralPlane = transformation * *_NeutralPlane;
}
