/*
 * Records on a live body which of its cell manifolds repeat each other, and uses that to carry
 * faces, edges and parameter values from one instance to another. Declaring builds three levels of
 * groups, for the pattern, its instances and their elements, over a separate reference body to
 * which the elements point. After an edit UpdatePatternReferences measures the pattern against
 * that reference and, where it differs, gathers the faces of the instances and declares them anew.
 * The searches go from a face to its reference and on to the images, or move a point and look what
 * lies there. Instance numbers count from 0 with -1 for none, while the Zav lists are indexed from
 * 1.
 */
#include "ZavRiloPatternUtilities.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZavBody.h"
#include "ZavCellManifoldGroupUtilities.h"
#include "ZavCellManifoldsManager.h"
#include "ZavDRepNavigator.h"
#include "ZavGeoFactory.h"
#include "ZavHashTable.h"
#include "ZavHoxJournalList.h"
#include "ZavLiveBody.h"
#include "ZavManifoldParameter.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynFaceUtil.h"

// --- Making -----------------------------------------------------------------------------------------------------

namespace {

double Resolution(const ZavLiveBody& live) {
  return live.GetBody()->GetFactory()->GetTolerance()->GetResolution();
}

// A copy of some faces with their features, moved, and what each cell manifold of theirs is in it.
class Reference {
 public:
  // Goes in two steps, an extract in place and a moved copy of it, and follows each manifold
  // through both. When a step fails _Live stays null, which is what DeclarePattern tests.
  Reference(const ZavLiveBody& live, const ZavListPtrZavFace& faces, const ZavMathTransformation& move) {
    ZavGeoFactory* factory = live.GetBody()->GetFactory();
    ZavBody* part = ZavfynBodyUtil::CreateBodyByExtract(faces, live.GetBody());
    if (!part) return;
    ZavCellManifoldsManager toPart(part, {live.GetBody()});
    const ZavMathTransformation unmoved;
    toPart.SetGlobalTransformation(&unmoved);
    ZavHoxJournalList cells, toCopy;
    ZavBody* copy = ZavfynBodyUtil::TransformBody(part, move, factory, &cells);
    ZavCellManifoldsManager fromPart(copy, {part}, &cells);
    fromPart.SetGlobalTransformation(&move);
    // The order matters: the second call starts from the manifolds of the extract, which the first
    // one provides there. It also fills toCopy, the journal that the loop below looks them up in.
    if (toPart.CreateImageManifolds() == S_OK && fromPart.CreateImageManifolds(&toCopy) == S_OK) {
      _Live = copy->GetLiveBody();
      ZavListPtrZavCellManifold own;
      live.GetCellManifolds(faces, own);
      for (ZavCellManifold* manifold : own) {
        ZavListPtrZavCellManifold inPart;
        toPart.GetImages(manifold, inPart);
        ZavListPtrZavGeometry lasts;
        for (ZavCellManifold* each : inPart) toCopy.FindLasts(each, lasts);
        // Of several successors the first is kept. A manifold without one gets no entry, so that
        // ImageOf gives null for it.
        if (!lasts.IsEmpty()) _Images[manifold] = ZavCast<ZavCellManifold>(lasts[1]);
      }
    }
    // The extract was a step on the way. The images kept are those in the moved copy, not those in
    // the extract.
    factory->Remove(part);
  }

  ZavLiveBody* GetLiveBody() const { return _Live; }
  ZavCellManifold* ImageOf(const ZavCellManifold* manifold) const {
    const auto found = _Images.find(manifold);
    return found == _Images.end() ? nullptr : found->second;
  }

 private:
  ZavLiveBody* _Live = nullptr;
  std::unordered_map<const ZavCellManifold*, ZavCellManifold*> _Images;
};

// Zero or less counts as on the face, so points on its border are included.
bool LiesOn(const ZavMathPoint& point, const ZavFace& face) {
  return face.Locate(point) <= 0;
}

// GetEdgesThrough uses the same value for its second try, and KeepThoseOnCurve for its test
// against the curve.
constexpr double Approximation = 0.05;  // ribbons that are equal may differ by so much

// Drops the point onto the surface first, and asks for the foot to be within the face and close to
// the point. With 0.05 a point 0.03 above the face passes and one 0.06 above it does not.
bool LiesNear(const ZavMathPoint& point, const ZavFace& face) {
  ZavSurParam at;
  return face.GetSurface()->GetParamOfPoint(point, at) && face.Locate(at) <= 0 &&
         face.GetSurface()->EvalPoint(at).DistanceTo(point) < Approximation;
}

// Holes that overlap have lost the wall between them, each another part of its own.
bool LiesOnSurface(const ZavMathPoint& point, const ZavFace& face) {
  // The borders of the face are left out of this test: the point has to be on its surface but may
  // be beyond its edges, where the wall has been cut away.
  ZavSurParam at;
  const double resolution = face.GetFactory()->GetTolerance()->GetResolution();
  return face.GetSurface()->GetParamOfPoint(point, at) &&
         face.GetSurface()->EvalPoint(at).DistanceTo(point) < resolution;
}

// The cell manifolds on which the inner points of one lie after a move; each of its faces must be found.
ZavListPtrZavCellManifold MovedOnto(const ZavCellManifold& manifold, const ZavMathTransformation& move,
                                    const ZavListPtrZavCellManifold& candidates) {
  ZavListPtrZavFace faces;
  manifold.GetFaces(faces);
  ZavListPtrZavCellManifold found;
  for (const ZavFace* face : faces) {
    const ZavMathPoint at = move * face->GetInnerPoint();
    // Runs one test over all candidates, so that an exact hit on a later candidate is found before
    // a loose one on an earlier candidate is even tried.
    const auto find = [&](auto lies) {
      return std::find_if(candidates.begin(), candidates.end(), [&](const ZavCellManifold* candidate) {
        ZavListPtrZavFace own;
        candidate->GetFaces(own);
        return std::any_of(own.begin(), own.end(), [&](const ZavFace* each) { return lies(at, *each); });
      });
    };
    // From strict to loose: within the face, then near it, then just on its surface. Starting with
    // a looser test could pick a neighbour that is close by, or another part of the same surface.
    auto place = find(LiesOn);
    if (place == candidates.end()) place = find(LiesNear);
    if (place == candidates.end()) place = find(LiesOnSurface);
    // A single face without a place empties the whole result, and DeclarePattern then refuses the
    // pattern.
    if (place == candidates.end()) return {};
    // Two faces may land on the same candidate, which is listed once.
    found.AppendIfAbsent(*place);
  }
  return found;
}

}  // namespace

static double AreaOf(const ZavListPtrZavFace& faces) {
  double area = 0;
  for (const ZavFace* face : faces) area += face->GetArea();
  return area;
}

// Faces that hang together count as one piece. GetTypical and HasFallenApart use the number to
// tell an instance that was cut through from one that was not.
static size_t CountPieces(const ZavListPtrZavFace& instance) {
  std::vector<ZavListPtrZavFace> pieces;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(instance, pieces);
  return pieces.size();
}

// The first one of those that are as most are, of the first few: a cut may have changed one alone. Of two that differ
// it is the one in fewer pieces.
static std::vector<ZavListPtrZavFace>::const_iterator GetTypical(const std::vector<ZavListPtrZavFace>& instances) {
  constexpr size_t Few = 5;
  // Each area keeps the number of its instance, since empty instances are passed over and the
  // position in this list need not be that number.
  std::vector<std::pair<double, size_t>> areas;
  for (size_t i = 0; i < instances.size() && areas.size() < Few; ++i)
    if (!instances[i].IsEmpty()) areas.emplace_back(AreaOf(instances[i]), i);
  // Stays at the end when all instances are empty, so callers have to test for it. The iterator
  // points into the argument, which has to outlive it.
  auto typical = instances.end();
  long most = 0;
  double size = 0;  // of the typical one
  for (const auto& [area, place] : areas) {
    // The tolerance grows with the size: for an area of 200 a difference of up to 0.0002 is still
    // alike.
    const auto isLike = [area = area](const auto& other) { return std::abs(other.first - area) <= 1e-6 * area; };
    // Each area counts itself, too, so this is at least 1 and the first one is taken at once. With
    // areas of 10, 12 and 12 the 10 leads with 1 until the first 12 replaces it with 2; the second
    // 12 ties but is alike, and changes nothing.
    const long like = std::ranges::count_if(areas, isLike);
    const auto instance = instances.begin() + static_cast<std::ptrdiff_t>(place);
    // A tie between different sizes, as with just two instances of which one was cut, is left to
    // the number of pieces. By then typical points to a real instance, because the first pass wins
    // by its count.
    const bool isOther = like == most && !isLike(std::pair(size, place));
    if (like > most || (isOther && CountPieces(*instance) < CountPieces(*typical)))
      most = like, size = area, typical = instance;
  }
  return typical;
}

// The early returns all come before the first group is added and before the specification is
// changed. UpdatePatternReferences relies on that when it tries a second time with the same
// specification.
ZavCellManifoldGroup* ZavRiloPatternUtilities::DeclarePattern(
    ZavLiveBody& live, const std::vector<ZavListPtrZavFace>& instances,
    const SharedPtr<ZavPatternManifoldSpecificationAttribute>& specification) {
  const auto first = GetTypical(instances);
  if (first == instances.end() || !specification) return nullptr;
  ZavMathTransformation toReference;
  if (specification->GetInstanceTransformation(static_cast<short>(first - instances.begin())).GetInverse(toReference) !=
      S_OK)
    return nullptr;
  const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer();
  ZavListPtrZavCellManifold elements;
  live.GetCellManifolds(*first, elements);

  // An empty instance keeps an empty entry here; the others get one list for each element, in the
  // order of the elements.
  std::vector<std::vector<ZavListPtrZavCellManifold>> images(instances.size());  // by instance and element
  for (size_t i = 0; i < instances.size(); ++i) {
    if (instances[i].IsEmpty()) continue;
    ZavListPtrZavCellManifold candidates;
    live.GetCellManifolds(instances[i], candidates);
    // Leads from the typical instance to this one by way of the reference place. With instances at
    // 0, 10 and 20 along a line and the typical one at 10, toReference goes back by 10, and the
    // place of the last is 20 - 10 = 10 further on.
    const ZavMathTransformation place = specification->GetInstanceTransformation(static_cast<short>(i)) * toReference;
    for (const ZavCellManifold* element : elements) {
      images[i].push_back(MovedOnto(*element, place, candidates));
      // One element without a counterpart is enough to refuse the pattern, as the element groups
      // below need images for each.
      if (images[i].back().IsEmpty()) return nullptr;
    }
  }
  // The typical instance is moved back by its own transformation, so the reference stands where an
  // instance with no move at all would be. The transformations of the specification then lead from
  // it to the instances.
  const Reference reference(live, *first, toReference);
  if (!reference.GetLiveBody()) return nullptr;

  const auto add = [&](const ZavListPtrZavCellManifold& own, const ZavListPtrZavCellManifoldGroup& children,
                       const SharedPtr<ZavManifoldAttribute>& attribute) {
    return ZavCellManifoldGroupUtilities::AddGroup(live, layer, own, children, attribute);
  };
  using Attribute = SharedPtr<ZavManifoldAttribute>;
  ZavListPtrZavCellManifoldGroup members;
  for (size_t i = 0; i < instances.size(); ++i) {
    if (instances[i].IsEmpty()) {
      // One that is off or has no place now may come back.
      const short instance = static_cast<short>(i);
      // Changes active instances alone, so that one that was switched off on purpose keeps that
      // status and is not taken for missing.
      if (specification->GetInstanceActivationStatus(instance) == ZavPatternManifoldSpecificationAttribute::Active)
        specification->SetInstanceActivationStatus(instance, ZavPatternManifoldSpecificationAttribute::Missing);
      continue;
    }
    ZavListPtrZavCellManifoldGroup parts;
    // Counts from 1 for the list of elements, hence k - 1 for the vector of images.
    for (int k = 1; k <= elements.Size(); ++k)
      parts.Append(add(images[i][k - 1], {},
                       Attribute::Take(new ZavPatternReferenceManifoldAttribute(reference.ImageOf(elements[k])))));
    // The number is stored with the group, so an instance that is skipped above leaves a gap and
    // does not shift the numbers of those after it.
    members.Append(add({}, parts, Attribute::Take(new ZavPatternManifoldAttribute(static_cast<short>(i)))));
  }
  specification->SetReferencePattern(reference.GetLiveBody());
  // Take adopts an attribute that was just made; here the plain constructor is used, as the caller
  // still holds the specification.
  return add({}, members, Attribute(specification.get()));
}

// By their places; empty where one is off or missing.
static std::vector<ZavListPtrZavFace> GetInstances(const ZavCellManifoldPatternNavigator& pattern) {
  // The index in the vector is the number of the instance. The transformations and AddTurnedWalls
  // are addressed by it, so entries must not be dropped or moved.
  std::vector<ZavListPtrZavFace> instances(pattern.GetNumberOfInstances());
  for (short i = 0; i < pattern.GetNumberOfInstances(); ++i)
    if (const ZavCellManifoldGroup* group = pattern.GetInstanceGroup(i)) group->GetFaces(instances[i]);
  return instances;
}

// Whether the instances still look like the reference: as many faces of the same sizes.
static bool IsUpToDate(const ZavCellManifoldPatternNavigator& pattern) {
  // Measures the typical instance alone, so damage to a single other one does not make the pattern
  // out of date. Areas are summed over the images of a reference manifold, which lets a face that
  // was merely split pass.
  const std::vector<ZavListPtrZavFace> instances = GetInstances(pattern);
  const auto typical = static_cast<short>(GetTypical(instances) - instances.begin());
  ZavListPtrZavCellManifold references;
  pattern.GetReferenceCellManifolds(references);
  return std::all_of(references.begin(), references.end(), [&](ZavCellManifold* reference) {
    ZavListPtrZavCellManifold images;
    pattern.GetReferenceCellManifoldImages(reference, typical, images);
    const double before = AreaOf(ZavfynFaceUtil::FacesOf({reference}));
    // The allowance has a part relative to the size, 0.0001 for an area of 100, and a fixed one
    // that keeps very small faces from failing by rounding.
    return std::abs(AreaOf(ZavfynFaceUtil::FacesOf(images)) - before) <=
           1e-6 * before + Resolution(*pattern.GetLiveBody());
  });
}

// Instances that an edit took away are missing from now on. Other bodies may share the old description.
static void UpdateActivation(const ZavCellManifoldPatternNavigator& pattern) {
  std::vector<short> gone, back;
  // True means that the stored statuses still fit, and the group keeps the attribute that it has.
  if (pattern.CheckActivationStatus(gone, back)) return;
  using Specification = ZavPatternManifoldSpecificationAttribute;
  // The statuses are changed in a new specification, which then replaces the old one on this
  // group. Changing the old one in place would switch instances in the bodies that share it.
  const auto specification = SharedPtr<Specification>::Take(new Specification(pattern.GetSpecification()));
  for (const short instance : gone) specification->SetInstanceActivationStatus(instance, Specification::Missing);
  for (const short instance : back) specification->SetInstanceActivationStatus(instance, Specification::Active);
  pattern.GetNetworkGroup()->SetManifoldAttribute(specification.get());
}

// Fillets and chamfers that rest on an instance, and corners between them. What rests on another one as well, as a
// rounded edge of the body does that all of them cut, belongs to none.
static ZavListPtrZavFace RibbonsOn(const ZavLiveBody& live, const ZavListPtrZavFace& instance,
                                   const ZavListPtrZavCellManifold& others = {}) {
  ZavListPtrZavCellManifold own, around;
  live.GetCellManifolds(instance, own);
  // The list starts with the manifolds of the instance itself, and what is added goes behind them.
  // This marks where the ribbons begin.
  const int before = own.Size();
  // Runs until a pass adds nothing. A fillet on a wall comes in with the first pass, and a corner
  // that rests on that fillet alone with the second, since the fillet then counts as a support.
  for (int known = 0; known < own.Size();) {
    known = own.Size();
    around.RemoveAll();
    live.GetCellManifoldsNeighbourhood(own, around);
    for (const ZavCellManifold* each : around) {
      const ZavDeclarativeManifold* feature = each->GetDeclarativeManifold();
      if (!feature || !feature->IsContextual()) continue;
      ZavListPtrZavCellManifold supports;
      feature->GetContextCellManifolds(supports);
      // One support among those gathered is enough, so the ground on the other side of a fillet
      // does no harm. A single support among the others rules the feature out.
      if (!supports.Intersection(own).IsEmpty() && supports.Intersection(others).IsEmpty())
        own.AppendIfAbsent(feature->GetCellManifolds());
    }
  }
  ZavListPtrZavFace ribbons;
  for (int i = before + 1; i <= own.Size(); ++i) own[i]->GetFaces(ribbons);
  return ribbons;
}

// What an edit built on all instances belongs to them from now on.
static std::vector<ZavListPtrZavFace> WithCommonRibbons(const ZavLiveBody& live,
                                                        const std::vector<ZavListPtrZavFace>& instances) {
  std::vector<ZavListPtrZavFace> larger = instances;
  ZavListPtrZavFace all;
  int common = -1;
  for (ZavListPtrZavFace& instance : larger) {
    if (instance.IsEmpty()) continue;
    // No others are passed, so a ribbon that rests on two instances is added to both, and the test
    // for common faces below finds it.
    instance.Append(RibbonsOn(live, instance));  // some may be known as its own already
    if (common < 0) common = instance.Size();
    // All or nothing: the instances have to end with equally many faces and share none, else the
    // list comes back as it was. Three walls each and a fillet on every instance give 4 and 4; a
    // fillet on just one gives 4 and 3, and the fillet is left out.
    if (instance.Size() != common || !all.Intersection(instance).IsEmpty()) return instances;
    all.Append(instance);
  }
  return larger;
}

// Each edge is represented by its ends and its middle, so a bulge between these points is not in
// the box. AddEnclosed builds both boxes that it compares in this way.
static ZavMathBox RoughBoxOf(const ZavListPtrZavFace& faces) {
  ZavListPtrZavEdge edges;
  ZavRiloShapeUtilities::GetEdgesFromFaces(faces, edges);
  ZavMathBox box;
  for (const ZavEdge* edge : edges) {
    box.AddInside(edge->GetStartVertex()->GetPoint());
    box.AddInside(edge->GetEndVertex()->GetPoint());
    box.AddInside(edge->GetMiddlePoint());
  }
  return box;
}

// New faces that an instance encloses are a part of it.
static void AddEnclosed(const ZavBody& body, ZavListPtrZavFace& instance) {
  ZavMathBox box = RoughBoxOf(instance);
  // Without the margin a face that reaches exactly to the border of the instance could fall
  // outside by rounding.
  box.Inflate(body.GetFactory()->GetTolerance()->GetResolution());
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(instance), &body, beside);
  // Starts with the faces of the instance, so that the search outwards does not run back through
  // them.
  ZavListPtrZavFace seen = instance;
  for (ZavFace* start : beside) {
    if (!seen.AppendIfAbsent(start)) continue;
    ZavListPtrZavFace region{start};
    bool isEnclosed = true;
    for (int i = 1; isEnclosed && i <= region.Size(); ++i) {
      isEnclosed = box.IsContaining(RoughBoxOf({region[i]}));
      ZavListPtrZavFace around;
      ZavRiloShapeUtilities::GetAdjacentFaces(region[i], &body, around);
      for (ZavFace* next : around)
        if (isEnclosed && seen.AppendIfAbsent(next)) region.Append(next);
    }
    if (isEnclosed) instance.Append(region);
  }
}

// Whether two walls are of one form and lead the same way, wherever they stand.
static bool IsLike(const ZavFace& wall, const ZavFace& other, const ZavMathTransformation& toOther) {
  constexpr double SameDirection = 1e-6;
  const ZavSurface *one = wall.GetSurface(), *two = other.GetSurface();
  if (one->GetCanonicalType() != two->GetCanonicalType()) return false;
  ZavMathPlane plane, otherPlane;
  // For planes the direction settles it, and where they lie does not count. Normals are turned by
  // toOther first, since the walls belong to different places.
  if (one->GetPlane(plane) && two->GetPlane(otherPlane))
    return (toOther * ZavMathVector(plane.GetNormal())).IsParallel(otherPlane.GetNormal(), SameDirection);
  ZavMathAxis axes, otherAxes;
  double radius = 0, otherRadius = 0;
  // GetRadius has to answer alike for both, so a surface that has a radius does not match one that
  // has none. A form that is neither a plane nor has an axis system is like nothing.
  return one->GetAxisSystem(axes) && two->GetAxisSystem(otherAxes) &&
         one->GetRadius(radius) == two->GetRadius(otherRadius) &&
         std::abs(radius - otherRadius) < wall.GetFactory()->GetTolerance()->GetResolution() &&
         (toOther * ZavMathVector(axes.GetThirdDirection())).IsParallel(otherAxes.GetThirdDirection(), SameDirection);
}

// What several instances stand on.
static ZavListPtrZavFace GetGround(const ZavBody& body, const std::vector<ZavListPtrZavFace>& instances) {
  ZavFaceHashTable seen, ground;
  for (const ZavListPtrZavFace& instance : instances) {
    ZavListPtrZavFace beside;
    if (!instance.IsEmpty()) ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(instance), &body, beside);
    // The first instance that touches a face puts it into seen, a further one into ground. A plate
    // below three bosses ends up in ground, while a fillet around one of them stays in seen and is
    // not returned.
    for (ZavFace* face : beside) (seen.Contains(face) ? ground : seen).Insert(face);
  }
  return ground.GetList();
}

// The walls of a boss that has sunk into its ground are gone, and those of the dent stand around its end as they did.
// The reference may not have followed earlier moves.
static void AddTurnedWalls(const ZavCellManifoldPatternNavigator& pattern, short number,
                           const ZavListPtrZavFace& ground, ZavListPtrZavFace& instance) {
  ZavListPtrZavCellManifold references;
  ZavListPtrZavFace gone, beside;
  pattern.GetReferenceCellManifolds(references);
  for (ZavCellManifold* reference : references) {
    ZavListPtrZavCellManifold images;
    pattern.GetReferenceCellManifoldImages(reference, number, images);
    // A reference manifold without any face left in this instance stands for a wall that was lost.
    if (ZavfynFaceUtil::FacesOf(images).IsEmpty()) reference->GetFaces(gone);
  }
  ZavMathTransformation place, back;
  // Nothing is added when no wall is lost, or when the place of the instance is unknown or cannot
  // be inverted. The inverse is needed because IsLike turns the wall of the body into the position
  // of the reference.
  if (gone.IsEmpty() || pattern.GetInstanceTransformation(number, place) != S_OK || place.GetInverse(back) != S_OK)
    return;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(instance), pattern.GetLiveBody()->GetBody(), beside);
  // The ground is taken out first: a plate may well be parallel to a lost wall, and would
  // otherwise become a part of the instance.
  for (ZavFace* face : beside.Difference(ground))
    if (std::ranges::any_of(gone, [&](const ZavFace* wall) { return IsLike(*face, *wall, back); }))
      instance.AppendIfAbsent(face);
}

// Whether an instance hangs together less than the reference does. A lug and the hole in it are two from the start.
static bool HasFallenApart(const ZavListPtrZavFace& instance, const ZavCellManifoldPatternNavigator& pattern) {
  const size_t now = CountPieces(instance);
  // One piece cannot have fallen apart, so the reference need not be looked at.
  if (now < 2) return false;
  ZavListPtrZavFace reference;
  if (const ZavLiveBody* live = pattern.GetReferenceLiveBody()) live->GetBody()->GetAllFaces(reference);
  // A lug with its hole counts 2 in the reference, so 2 pieces are still whole and 3 are not.
  return now > CountPieces(reference);
}

// A body that is null or has no live body has no patterns to renew, and that counts as success.
HRESULT ZavRiloPatternUtilities::UpdatePatternReferences(ZavBody* body) {
  ZavLiveBody* live = body ? body->GetLiveBody() : nullptr;
  if (!live) return S_OK;
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
    // A pattern that still fits keeps its group, and pointers to it stay good. At most its
    // specification is replaced.
    if (IsUpToDate(*pattern)) {
      UpdateActivation(*pattern);
      continue;
    }
    std::vector<ZavListPtrZavFace> instances = GetInstances(*pattern);
    // Taken before the instances grow, from all of them together, since AddTurnedWalls must not
    // absorb what they share.
    const ZavListPtrZavFace ground = GetGround(*body, instances);
    for (short i = 0; ZavListPtrZavFace & instance : instances) {
      // Turned walls come first, so that the box and the neighbours in AddEnclosed are those of
      // the completed instance, with the floor of a dent inside its walls.
      if (!instance.IsEmpty()) AddTurnedWalls(*pattern, i, ground, instance), AddEnclosed(*body, instance);
      ++i;
    }
    const std::vector<ZavListPtrZavFace> larger = WithCommonRibbons(*live, instances);
    const auto isThere = [](const ZavListPtrZavFace& instance) { return !instance.IsEmpty(); };
    const auto isWhole = [&](const auto& instance) { return isThere(instance) && !HasFallenApart(instance, *pattern); };
    const auto typical = GetTypical(larger);
    const bool isInPieces = typical != larger.end() && !isWhole(*typical);
    // Fails when several instances are left and each has fallen apart. With one left, or one still
    // whole among them, the pattern is just given up below. Patterns earlier in the loop have been
    // handled by the time this returns.
    if (isInPieces && std::ranges::count_if(larger, isThere) > 1 && std::ranges::none_of(larger, isWhole))
      return E_FAIL;
    // Has to be made before the groups are removed, since the old specification hangs on the group
    // of the pattern.
    const auto specification = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(pattern->GetSpecification()));
    // After the removal this pointer serves for comparison with the labels only and must not be
    // followed.
    const ZavCellManifoldGroup* old = pattern->GetNetworkGroup();
    ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(*live, pattern->GetNetworkGroup());
    ZavCellManifoldGroup* renewed = nullptr;
    if (!isInPieces) {  // else they had become one and were parted anew, as a groove is by a row of holes
      renewed = DeclarePattern(*live, larger, specification);
      // Ribbons may keep the larger instances from matching each other; the second try goes
      // without them but still has the turned and enclosed faces.
      if (!renewed) renewed = DeclarePattern(*live, instances, specification);
    }
    // Labels on the old group move to the new one. Without a new group they become null here and
    // are erased next, so that none points to the removed group.
    for (ZavLiveBody::Label& label : live->GetLabels())
      if (label.manifold == old) label.manifold = renewed;
    std::erase_if(live->GetLabels(), [](const auto& label) { return !label.manifold; });
  }
  return S_OK;
}

// --- Finding ----------------------------------------------------------------------------------------------------

ZavCellManifoldGroup* ZavRiloPatternUtilities::GetPatternGroup(const ZavLiveBody& live,
                                                               const ZavCellManifold* manifold) {
  ZavListPtrZavCellManifoldGroup groups;
  live.GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer(), manifold, groups);
  // The layer holds the groups of elements and instances as well, and a manifold may be found in
  // several of them. IsPattern picks the one at the top.
  const auto found = std::find_if(groups.begin(), groups.end(), ZavCellManifoldPatternNavigator::IsPattern);
  return manifold && found != groups.end() ? *found : nullptr;
}

// One face in any pattern is enough, and without a live body the answer is false.
bool ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(const ZavListPtrZavFace& faces, const ZavLiveBody* live) {
  return live && std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
           return GetPatternGroup(*live, live->GetCellManifold(face)) != nullptr;
         });
}

// Goes by the faces: those of the old group are followed through the journal to their last
// successors, whose patterns are collected. A pattern may so have no image or several, each listed
// once, and what images held before is kept.
void ZavRiloPatternUtilities::FindImagePatternGroup(const ZavCellManifoldGroup* pattern,
                                                    const ZavHoxJournalList* cellJournal, const ZavLiveBody* live,
                                                    ZavListPtrZavCellManifoldGroup& images) {
  if (!pattern || !live) return;
  ZavListPtrZavFace before, after;
  pattern->GetFaces(before);
  ZavRiloShapeUtilities::GetLastFaces(before, cellJournal, after);
  for (const ZavFace* face : after)
    if (ZavCellManifoldGroup* image = GetPatternGroup(*live, live->GetCellManifold(face))) images.AppendIfAbsent(image);
}

// --- Counterparts in another instance ---------------------------------------------------------------------------

short ZavRiloPatternUtilities::GetInstanceOf(const ZavCellManifoldPatternNavigator& pattern, const ZavFace& face) {
  // A face that the pattern holds is answered at once. Others are judged by their neighbours: a
  // fillet between instance 2 and the plate gives 2, the ground inside tube 2 gives 2 as well, and
  // a fillet between instances 1 and 2 gives -1.
  if (const short own = pattern.GetInstanceOf(&face); own >= 0) return own;
  const ZavLiveBody& live = *pattern.GetLiveBody();
  const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(&face);
  const bool isRibbon = feature && feature->IsContextual();  // others have to be enclosed, as the ground within a tube
  short only = -1;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  for (ZavCell* edge : edges) {
    const short instance = pattern.GetInstanceOf(live.GetBody()->GetAdjacentFace(&face, edge->GetAsEdge()));
    // Neighbours are asked of the pattern alone, not by this method again, so a ribbon beside
    // another that the pattern does not hold sees it as outside. For a ribbon that is allowed, for
    // other faces it ends the search.
    if (instance < 0 && !isRibbon) return -1;
    if (instance < 0 || instance == only) continue;
    if (only >= 0) return -1;
    only = instance;
  }
  return only;
}

// Gives an empty list for an instance that has no faces now, such as one that is off or missing.
ZavListPtrZavFace ZavRiloPatternUtilities::GetFacesWithRibbons(const ZavCellManifoldPatternNavigator& pattern,
                                                               short instance) {
  ZavListPtrZavFace faces;
  if (const ZavCellManifoldGroup* group = pattern.GetInstanceGroup(instance)) group->GetFaces(faces);
  if (faces.IsEmpty()) return faces;
  ZavListPtrZavCellManifold others, own;
  pattern.GetAllCellManifolds(others);
  pattern.GetLiveBody()->GetCellManifolds(faces, own);
  // The manifolds of the other instances are passed along, so that a ribbon that rests on two
  // instances is given to neither.
  faces.AppendIfAbsent(RibbonsOn(*pattern.GetLiveBody(), faces, others.Difference(own)));
  return faces;
}

// What the pattern does not hold itself is told by its place.
static bool AppendRibbonAt(const ZavCellManifoldPatternNavigator& pattern, const ZavFace& ribbon, short from,
                           short instance, ZavListPtrZavFace& images) {
  // An inner point of the ribbon is carried over and stands for the whole ribbon in the search.
  const ZavMathPoint place = pattern.GetTransformation(from, instance) * ribbon.GetInnerPoint();
  ZavListPtrZavCell inside;
  pattern.GetInstanceCells(instance, inside);
  for (ZavCell* own : inside) {
    ZavListPtrZavCell edges;
    own->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      ZavFace* beside = pattern.GetLiveBody()->GetBody()->GetAdjacentFace(own->GetAsFace(), edge->GetAsEdge());
      // The face must belong to the target instance and contain the moved point. Looking at
      // neighbours across one edge keeps the search local, and the first hit ends it.
      if (beside && ZavRiloPatternUtilities::GetInstanceOf(pattern, *beside) == instance && beside->Locate(place) <= 0)
        return images.AppendIfAbsent(beside), true;
    }
  }
  return false;
}

// Returns the instance from which the images were derived, of the last such face when there are
// several, and -1 when there was none. The images are added to what the list holds already.
short ZavRiloPatternUtilities::GetImageFacesFromFaces(const ZavCellManifoldPatternNavigator& pattern,
                                                      const ZavListPtrZavFace& faces, short instance,
                                                      ZavListPtrZavFace& images) {
  short from = -1;
  for (const ZavFace* face : faces) {
    const short own = GetInstanceOf(pattern, *face);
    // Faces outside the pattern and those in the target instance itself have nothing to be carried
    // over.
    if (own < 0 || own == instance) continue;
    const ZavCellManifold* reference = pattern.GetReferenceCellManifold(pattern.GetLiveBody()->GetCellManifold(face));
    // A face without a reference, such as a ribbon added later, is searched by its place, and is
    // passed over if nothing lies there.
    if (!reference && !AppendRibbonAt(pattern, *face, own, instance, images)) continue;
    from = own;
    if (!reference) continue;
    ZavListPtrZavCellManifold manifolds;
    pattern.GetReferenceCellManifoldImages(reference, instance, manifolds);
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(images);
  }
  // Several faces may lead to the same images, as the pieces of one split manifold do.
  images.RemoveDuplicates();
  return from;
}

ZavListPtrZavFace ZavRiloPatternUtilities::GetImageFacesEverywhere(const ZavCellManifoldPatternNavigator& pattern,
                                                                   const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace images;
  for (const ZavFace* face : faces) {
    const short own = GetInstanceOf(pattern, *face);
    if (own < 0) continue;
    const ZavCellManifold* reference = pattern.GetReferenceCellManifold(pattern.GetLiveBody()->GetCellManifold(face));
    if (!reference) {
      for (short instance = 0; instance < pattern.GetNumberOfInstances(); ++instance)
        if (instance != own) AppendRibbonAt(pattern, *face, own, instance, images);
      continue;
    }
    ZavListPtrZavCellManifold all, here;
    // With -1 the images in all instances are asked for. Those in the instance of the face are
    // then taken away, which removes the face itself and its siblings there.
    pattern.GetReferenceCellManifoldImages(reference, -1, all);
    pattern.GetReferenceCellManifoldImages(reference, own, here);
    for (const ZavCellManifold* manifold : all.Difference(here)) manifold->GetFaces(images);
  }
  images.RemoveDuplicates();
  return images;
}

// Turned circles are split elsewhere, and count their parameters from anywhere.
static bool RunsThrough(const ZavEdge& edge, const ZavMathPoint& point, double resolution) {
  const ZavCurve* curve = edge.GetCurve();
  const ZavCrvLimits limits = edge.GetLimits();
  double at = 0;
  if (!curve || !curve->GetParamOfPoint(point, at)) return false;
  // The parameter of the point may be a whole turn away from the limits. For an edge from 6 to 7
  // and a point at 0.5, the second try gives 0.5 + 6.283 = 6.783, which is inside.
  for (const double turn : {0.0, 2 * std::numbers::pi, -2 * std::numbers::pi}) {
    // Clamping puts the tested point on the edge in each try, so an end within the resolution
    // counts, and a wrong turn just fails by its distance.
    const double inside = std::clamp(at + turn, limits.GetLow(), limits.GetHigh());
    if (edge.GetPointAt(inside).DistanceTo(point) < resolution) return true;
  }
  return false;
}

void ZavRiloPatternUtilities::GetEdgesThrough(const ZavMathPoint& point, const ZavListPtrZavFace& faces,
                                              double tolerance, ZavListPtrZavEdge& edges) {
  ZavListPtrZavEdge all;
  ZavRiloShapeUtilities::GetEdgesFromFaces(faces, all);
  // Kept apart from the result, so that edges which the caller passed in do not suppress the
  // second, looser try.
  ZavListPtrZavEdge near;
  // The wider distance is tried only when nothing runs through the point within the given
  // tolerance, so exact hits are not mixed with near ones.
  for (const double within : {tolerance, Approximation})
    if (near.IsEmpty())
      for (ZavEdge* edge : all)
        if (RunsThrough(*edge, point, within)) near.Append(edge);
  edges.AppendIfAbsent(near);
}

// Where an edge ends a face, and with what normal the body goes on beyond it.
static bool GetNormalBeyond(const ZavBody& body, const ZavFace* face, const ZavEdge* edge, ZavMathVector& normal) {
  // The normal is that of the neighbour at the middle of the edge. Where there is no neighbour, as
  // at an open border, the answer is false.
  const ZavFace* beside = body.GetAdjacentFace(face, edge);
  ZavSurParam at;
  return beside && beside->GetSurface()->GetParamOfPoint(edge->GetMiddlePoint(), at) &&
         body.GetOutwardNormal(beside, at, normal);
}

// Under a leaning top and across steps the walls of instances reach up to other places: their borders there are those
// beside ground that faces the same way.
static ZavEdge* FindBorderAtOtherLevel(const ZavCellManifoldPatternNavigator& pattern, const ZavEdge* edge,
                                       short instance, const ZavMathPoint& place) {
  // A cosine, so for unit normals it allows about 0.0014 radians between the two directions.
  constexpr double SameWay = 1 - 1e-6;
  const ZavBody& body = *pattern.GetLiveBody()->GetBody();
  ZavListPtrZavFace around, images;
  body.GetBnddFaces(edge, around);
  // Looks for the face at this edge that is in an instance while the face across is in none. An
  // edge between two walls of one instance has no such face, and the method gives null.
  const auto own = std::find_if(around.begin(), around.end(), [&](const ZavFace* face) {
    return pattern.GetInstanceOf(face) >= 0 && pattern.GetInstanceOf(body.GetAdjacentFace(face, edge)) < 0;
  });
  ZavMathVector ground, there;
  if (own == around.end() || !GetNormalBeyond(body, *own, edge, ground)) return nullptr;
  ZavRiloPatternUtilities::GetImageFacesFromFaces(pattern, ZavListPtrZavFace{*own}, instance, images);
  ZavEdge* nearest = nullptr;
  for (ZavFace* image : images) {
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetEdgesFromFaces({image}, borders);
    // A border counts if the face beyond it is outside the pattern and faces the same way as at
    // the given edge, which keeps the top apart from the foot. Of several the one with its middle
    // nearest to the expected place is taken.
    for (ZavEdge* border : borders)
      if (pattern.GetInstanceOf(body.GetAdjacentFace(image, border)) < 0 &&
          GetNormalBeyond(body, image, border, there) && there.Dot(ground) > SameWay &&
          (!nearest || border->GetMiddlePoint().DistanceTo(place) < nearest->GetMiddlePoint().DistanceTo(place)))
        nearest = border;
  }
  return nearest;
}

// Where the middle of an arc comes to lie on a corner, others begin there, too, as the seam of a pin does.
static void KeepThoseOnCurve(const ZavEdge& edge, const ZavMathTransformation& back, ZavListPtrZavEdge& images) {
  ZavListPtrZavEdge own;
  for (ZavEdge* image : images) {
    // The middle is brought back to the given edge, so its curve can be used as it is. An edge
    // that merely starts at the corner has its middle off that curve and is dropped.
    const ZavMathPoint middle = back * image->GetMiddlePoint();
    double at = 0;
    if (edge.GetCurve()->GetParamOfPoint(middle, at) && edge.GetPointAt(at).DistanceTo(middle) < Approximation)
      own.Append(image);
  }
  // When none passes, the list stays as it was, since a doubtful image is preferred to none.
  if (!own.IsEmpty()) images = own;
}

void ZavRiloPatternUtilities::GetImageEdgesFromEdge(const ZavCellManifoldPatternNavigator& pattern, const ZavEdge* edge,
                                                    short instance, ZavListPtrZavEdge& images) {
  // An edge that is in no instance has no counterpart, and images is left alone.
  const short own = pattern.GetInstanceOf(edge);
  if (own < 0) return;
  const ZavMathTransformation move = pattern.GetTransformation(own, instance);
  const ZavMathPoint middle = move * edge->GetMiddlePoint();
  const double resolution = Resolution(*pattern.GetLiveBody());
  ZavListPtrZavFace repeated;
  if (const ZavCellManifoldGroup* group = pattern.GetInstanceGroup(instance)) group->GetFaces(repeated);
  ZavListPtrZavEdge found;
  GetEdgesThrough(middle, repeated, resolution, found);
  // A single hit is kept untested; the filter is there to choose between several.
  if (found.Size() > 1) KeepThoseOnCurve(*edge, pattern.GetTransformation(instance, own), found);
  // Last resort for walls of another height, where no edge runs through the moved middle.
  if (found.IsEmpty())
    if (ZavEdge* border = FindBorderAtOtherLevel(pattern, edge, instance, middle)) found.Append(border);
  images.AppendIfAbsent(found);
}

void ZavRiloPatternUtilities::GetReferenceFaces(const ZavCellManifoldPatternNavigator& pattern, const ZavFace* face,
                                                const ZavHoxJournalList* oldToNewReference, ZavListPtrZavFace& faces) {
  ZavCellManifold* own = pattern.GetLiveBody()->GetCellManifold(face);
  ZavCellManifold* repeated = pattern.GetReferenceCellManifold(own);
  // A face outside the pattern has no reference manifold and is looked up in the journal by its
  // own. Without a journal nothing is found.
  ZavCellManifold* old = repeated ? repeated : own;
  ZavListPtrZavGeometry now;
  if (old && oldToNewReference) oldToNewReference->FindLasts(old, now);
  for (ZavGeometry* each : now)
    if (const auto* manifold = ZavCast<ZavCellManifold>(each)) manifold->GetFaces(faces);
}

ZavEdge* ZavRiloPatternUtilities::GetReferenceEdgeFromEdge(const ZavCellManifoldPatternNavigator& pattern,
                                                           const ZavEdge* edge,
                                                           const ZavHoxJournalList* oldToNewReference) {
  ZavListPtrZavFace around;
  pattern.GetLiveBody()->GetBody()->GetBnddFaces(edge, around);
  ZavListPtrZavEdge candidates;
  for (const ZavFace* face : around) {
    ZavListPtrZavFace references;
    ZavListPtrZavEdge edges;
    GetReferenceFaces(pattern, face, oldToNewReference, references);
    if (references.IsEmpty()) continue;
    ZavRiloShapeUtilities::GetEdgesFromFaces(references, edges);
    // Narrows the edges down face by face: after the first all of its edges are candidates, after
    // the second those that both share. If they share none, the edges of the later face take over,
    // so the list does not run empty.
    const ZavListPtrZavEdge common = candidates.Intersection(edges);
    candidates = common.IsEmpty() ? edges : common;
  }
  if (candidates.IsEmpty()) return nullptr;
  // Two faces may meet in several edges.
  const ZavMathPoint middle = edge->GetMiddlePoint();
  const auto isNearer = [&](const ZavEdge* a, const ZavEdge* b) {
    return a->GetMiddlePoint().DistanceTo(middle) < b->GetMiddlePoint().DistanceTo(middle);
  };
  return *std::min_element(candidates.begin(), candidates.end(), isNearer);
}

// Makes a new body in the factory of the given one, moved as the instance of the face has to be
// moved to reach the other. Null when the face is in no instance.
ZavBody* ZavRiloPatternUtilities::GetPatternBodyImage(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                                      const ZavFace* face, const ZavBody* body) {
  const short own = pattern.GetInstanceOf(face);
  if (own < 0 || !body) return nullptr;
  return ZavfynBodyUtil::TransformBody(body, pattern.GetTransformation(own, instance), body->GetFactory());
}

bool ZavRiloPatternUtilities::GetPatternTransfoImage(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                                     const ZavMathTransformation& transformation, const ZavFace* face,
                                                     ZavMathTransformation& image) {
  const short own = pattern.GetInstanceOf(face);
  if (own < 0) return false;
  // Read from the right: back to the instance of the face, the transformation there, and out
  // again. If the other instance is turned by 90 degrees about z, a shift by 5 along x becomes one
  // by 5 along y.
  image = pattern.GetTransformation(own, instance) * transformation * pattern.GetTransformation(instance, own);
  return true;
}

bool ZavRiloPatternUtilities::AreSimilar(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                         const ZavDeclarativeManifold* a, const ZavDeclarativeManifold* b) {
  if (!a || !b || a->GetType() != b->GetType()) return false;
  ZavListPtrZavCellManifold images;
  // Collects where the manifolds of the first feature are found in the other instance. One of them
  // in the second feature is enough, as a cut may have taken the rest.
  for (const ZavCellManifold* own : a->GetCellManifolds())
    pattern.GetReferenceCellManifoldImages(pattern.GetReferenceCellManifold(own), instance, images);
  return !images.Intersection(b->GetCellManifolds()).IsEmpty();
}

bool ZavRiloPatternUtilities::UpdateManifoldParameter(const ZavCellManifoldPatternNavigator& pattern, short instance,
                                                      const ZavManifoldParameter* source,
                                                      ZavManifoldParameter* target) {
  if (!source || !target || source->GetKey() != target->GetKey() || !source->GetHasChanged()) return false;
  // The place is tested first, because ReplicateValue writes to the target. A parameter with the
  // same key on an unrelated feature is so left as it is.
  return AreSimilar(pattern, instance, source->GetDeclaration(), target->GetDeclaration()) &&
         target->ReplicateValue(*source);
}

double ZavRiloPatternUtilities::GetCorrectedAngle(const ZavMathTransformation& step, const ZavMathLine& axis) {
  const ZavMathVector radial = ZavMathAxis(axis.GetOrigin(), axis.GetDirection()).GetFirstDirection();
  const ZavMathVector turned = step * radial;
  // The sign follows the direction of the axis, and the result lies between minus and plus pi: a
  // step of 270 degrees comes out as -90.
  return std::atan2(radial.Cross(turned).Dot(axis.GetDirection()), radial.Dot(turned));
}
