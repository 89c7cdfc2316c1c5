/*
 * Declares a pattern on a body: groups for what was repeated, sorted by instance, under one group
 * that holds the step and the count. The images of a repeated manifold come either from a journal
 * on a finished body or from the history of an edit, and CreateImageManifolds picks the source by
 * whether a definition was set. Both ways hand a search function to Declare, which sorts the
 * images through PatternParts and builds the groups. Afterwards the caller checks the pattern and
 * removes it where it does not hold.
 */
#include "ZavCellManifoldSimplePatternCreator.h"

#include <algorithm>
#include <map>
#include <set>

#include "PatternGraph.h"
#include "ZavCellManifoldGroupUtilities.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProtrusionUtil.h"
#include "ZavfynTrace.h"

using Creator = ZavCellManifoldSimplePatternCreator;
using Specification = ZavPatternManifoldSpecificationAttribute;
using Attribute = SharedPtr<ZavManifoldAttribute>;

Creator::ZavCellManifoldSimplePatternCreator(ZavPersistentCellInfra* infra, int explicitType) : _Infra(infra) {
  SetPatternMode(explicitType);
}

Creator::ZavCellManifoldSimplePatternCreator(short instanceCount, const ZavMathTransformation& step,
                                             ZavPersistentCellInfra* infra, int explicitType)
    : ZavCellManifoldSimplePatternCreator(infra, explicitType) {
  _InstanceCount = instanceCount;
  _Step = step;
}

std::unique_ptr<ZavDeclarativeManifoldAgent> Creator::Clone() const {
  auto copy = std::make_unique<Creator>(*this);
  // The clone starts without a definition, so unless it gets its own it works from the history.
  copy->_Definition = {};
  return copy;
}

void Creator::SetPatternMode(int explicitType) {
  // Other values are ignored, and the mode set before stays.
  if (explicitType == 1 || explicitType == 2) _ExplicitType = explicitType;
}

void Creator::SetInstanceDefinition(ZavBody* body, ZavBody* instance, ZavHoxJournalList* journal,
                                    ZavSoftwareConfiguration* configuration) {
  _Definition = {body, instance, journal, configuration};
}

void Creator::SetInstanceTransformations(const ZavListPtrZavMathTransformation& steps) {
  for (const ZavMathTransformation* step : steps) {
    if (!step) ZAV_THROW(InvalidInternalData);
    // Adds to the steps given before. A step belongs to the instance object and the count at the
    // same position.
    _Steps.push_back(*step);
  }
}

HRESULT Creator::CreateImageManifolds() {
  return _Definition.body ? CreateFromDefinition() : CreateFromHistory();
}

// --- The groups of one pattern ----------------------------------------------------------------------------------

static SharedPtr<Specification> Specify(short count, const ZavMathTransformation& step, int buildingType,
                                        int explicitType) {
  ZavMathLine axis;
  Specification* made = nullptr;
  // The simplest description that fits is taken: a translation first, then a rotation about an
  // axis, and the full transformation for the rest.
  if (step.IsTranslation())
    made = new Specification(count, step.GetTranslation(), buildingType);
  else if (step.IsRotation(1e-6, axis))
    made = new Specification(count, ZavRiloPatternUtilities::GetCorrectedAngle(step, axis), axis, buildingType);
  else
    made = new Specification(count, step, buildingType);
  made->SetExplicitType(explicitType);
  return SharedPtr<Specification>::Take(made);
}

static ZavListPtrZavCellManifold FaceManifoldsOf(const ZavLiveBody& live) {
  ZavListPtrZavCellManifold manifolds;
  live.GetCellManifolds(2, manifolds);
  return manifolds;
}

static bool Touch(const ZavListPtrZavCellManifold& a, const ZavListPtrZavCellManifold& b) {
  // Two sets touch when their faces share an edge; a common vertex is not enough.
  ZavListPtrZavFace facesA, facesB;
  for (const ZavCellManifold* each : a) each->GetFaces(facesA);
  for (const ZavCellManifold* each : b) each->GetFaces(facesB);
  ZavListPtrZavEdge common;
  ZavRiloShapeUtilities::GetCommonEdges(facesA, facesB, common);
  return !common.IsEmpty();
}

// Sorts what was repeated by its instances.
class PatternParts {
 public:
  struct Part {
    ZavCellManifold* reference;
    ZavListPtrZavCellManifold images;
  };

  explicit PatternParts(short count) : _OfInstances(count) {}

  void Add(ZavCellManifold* reference, int instance, const ZavListPtrZavCellManifold& images) {
    (instance < 0 ? _Loose : _OfInstances[instance]).push_back({reference, images});
  }

  // What runs into one instance only is a part of it.
  void HandLooseOn() {
    // Starts over after a move, as the part handed on can connect another one: if A touches
    // instance 1 and B touches nothing but A, A goes first and B follows in a later round. A move
    // shortens the loose list, so the loop ends.
    for (bool moved = true; moved;) {
      moved = false;
      for (size_t i = 0; i < _Loose.size() && !moved; ++i)
        if (const int owner = OwnerOf(_Loose[i]); owner >= 0) {
          _OfInstances[owner].push_back(_Loose[i]);
          _Loose.erase(_Loose.begin() + static_cast<long>(i));
          moved = true;
        }
    }
  }

  const std::vector<Part>& Of(short instance) const { return _OfInstances[instance]; }
  const std::vector<Part>& Loose() const { return _Loose; }  // of no instance, or of several
  bool HasSeveralInstances() const {
    return std::ranges::count_if(_OfInstances, [](const auto& parts) { return !parts.empty(); }) > 1;
  }

 private:
  int OwnerOf(const Part& part) const {
    int owner = -1;
    for (size_t i = 0; i < _OfInstances.size(); ++i)
      if (std::ranges::any_of(_OfInstances[i], [&](const Part& own) { return Touch(own.images, part.images); })) {
        // A second instance touches it as well, so it belongs to none of them and stays loose.
        if (owner >= 0) return -1;
        owner = static_cast<int>(i);
      }
    return owner;
  }

  std::vector<std::vector<Part>> _OfInstances;
  std::vector<Part> _Loose;
};

HRESULT Creator::Declare(ZavLiveBody& live, const ZavLiveBody& instance, const FindImages& find,
                         Specification* specification, ZavCellManifoldGroup*& pattern) const {
  const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer();
  const short count = specification->GetNumberOfInstances();
  PatternParts parts(count);
  ZavListPtrZavCellManifold used;
  // Manifolds of the excluded faces count as used from the start, so they cannot get into the
  // pattern.
  live.GetCellManifolds(ZavListPtrZavCell(_NoPatternFaces), used);
  for (ZavCellManifold* reference : FaceManifoldsOf(instance)) {
    std::map<int, ZavListPtrZavCellManifold> byInstance;
    for (const Image& image : find(*reference)) {
      // A number outside the pattern is treated as unknown: with a count of 3, both 3 and -1 end
      // up under -1 and so among the loose parts.
      const bool known = image.instance >= 0 && image.instance < count;
      // The first reference that finds a manifold keeps it, so no manifold lies in two parts.
      if (used.AppendIfAbsent(image.manifold)) byInstance[known ? image.instance : -1].Append(image.manifold);
    }
    for (const auto& [number, images] : byInstance) parts.Add(reference, number, images);
  }
  parts.HandLooseOn();
  // One instance is no repetition. This counts as success with pattern left null, which the
  // callers have to expect.
  if (!parts.HasSeveralInstances()) return S_OK;

  ZavBody* copy = nullptr;
  ZavHoxJournalList toCopy;
  // No group has been added yet, so a failure here leaves no half-built pattern behind.
  if (instance.Duplicate(live.GetBody()->GetFactory(), nullptr, copy, &toCopy) != S_OK) return E_FAIL;
  ZavCellManifoldGroupUtilities::RemoveGroups(*copy->GetLiveBody(), layer);
  const auto add = [&](const PatternParts::Part& part) {
    ZavCellManifold* reference = ZavRiloShapeUtilities::GetImageCellManifold(part.reference, &toCopy);
    if (!reference) ZAV_THROW(InvalidInternalData);
    return ZavCellManifoldGroupUtilities::AddGroup(
        live, layer, part.images, {}, Attribute::Take(new ZavPatternReferenceManifoldAttribute(reference)));
  };
  ZavListPtrZavCellManifoldGroup members;
  for (short i = 0; i < count; ++i) {
    // An instance without parts still counts in the specification: it is recorded there as
    // inactivated or as missing and gets no group. The index of the others does not shift.
    if (parts.Of(i).empty()) {
      if (_MissingHaveNoPlace)
        specification->AddInactivatedInstance(i);
      else
        specification->SetInstanceActivationStatus(i, Specification::Missing);
      continue;
    }
    ZavListPtrZavCellManifoldGroup groups;
    for (const PatternParts::Part& part : parts.Of(i)) groups.Append(add(part));
    members.Append(ZavCellManifoldGroupUtilities::AddGroup(live, layer, {}, groups,
                                                           Attribute::Take(new ZavPatternManifoldAttribute(i))));
  }
  for (const PatternParts::Part& part : parts.Loose()) members.Append(add(part));
  specification->SetReferencePattern(copy->GetLiveBody());
  // The caller still holds the specification in a pointer of its own, so it is shared here and not
  // taken over like the attributes made on the spot.
  pattern = ZavCellManifoldGroupUtilities::AddGroup(live, layer, {}, members, Attribute(specification));
  return S_OK;
}

// --- On a finished body, from a journal -------------------------------------------------------------------------

HRESULT Creator::CreateFromDefinition() {
  ZavLiveBody* live = _Definition.body->GetLiveBody();
  const ZavLiveBody* instance = ZavLiveBody::GetLiveBody(_Definition.instance);
  if (!live || !instance || !_Definition.journal || _InstanceCount < 1 || !_Step.IsIsometry())
    ZAV_THROW(InvalidInternalData);
  // Only what stands out of a body, or is sunk into it, can be repeated on it.
  const auto isProtrusion = [&](const ZavListPtrZavFace& faces) {
    return ZavfynProtrusionUtil::ComputeType(_Definition.body, faces) != ZavfynProtrusionUtil::None;
  };
  ZavListPtrZavFace repeated;
  for (const ZavCellManifold* reference : FaceManifoldsOf(*instance)) reference->GetFaces(repeated);
  if (!isProtrusion(repeated)) return E_FAIL;

  _Definition.journal->Tass();
  const FindImages find = [&](const ZavCellManifold& reference) {
    std::vector<Image> images;
    ZavListPtr<ZavHoxJournalItem> items;
    _Definition.journal->SearchReportsAbout(&reference, items);
    bool named = false;
    for (const ZavHoxJournalItem* item : items) {
      const ZavListPtrZavGeometry& firsts = item->GetFirstObjs();
      if (!firsts.Contains(&reference)) continue;
      // A report other than a creation that has the reference among its first objects tells that
      // something became of it, even if it gives no image below.
      named |= item->GetType() != ZavJournal_Creation;
      // A report with several first objects counts for the first of them alone, so that its images
      // are not found once more through the others. The info is the number of the instance.
      if (firsts[1] != &reference || !item->HasInfo()) continue;
      for (ZavGeometry* last : item->GetLastObjs())
        if (ZavCellManifold* image = ZavCast<ZavCellManifold>(last); image && live->Contains(image))
          images.push_back({image, item->GetInfo()});
    }
    // Without such a report the reference went into the body unchanged; it is then itself the
    // first instance, number 0.
    if (!named && live->Contains(&reference)) images.push_back({const_cast<ZavCellManifold*>(&reference), 0});
    return images;
  };
  const SharedPtr<Specification> specification =
      Specify(_InstanceCount, _Step, ZavPatternBuilding_Created, _ExplicitType);
  ZavCellManifoldGroup* pattern = nullptr;
  if (Declare(*live, *instance, find, specification.get(), pattern) != S_OK) return E_FAIL;
  ZavListPtrZavCellManifoldGroup members;
  if (pattern) members = pattern->GetChildren();
  // Without a pattern the list is empty and the test holds, so a null group is not passed to the
  // removal.
  const bool holds = std::all_of(members.begin(), members.end(), [&](const ZavCellManifoldGroup* member) {
    ZavListPtrZavFace faces;
    member->GetFaces(faces);
    return isProtrusion(faces);
  });
  if (!holds) ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(*live, pattern);
  return S_OK;
}

// --- Within an edit, from its history ---------------------------------------------------------------------------

// Finds what an edit made of the faces that it repeated.
struct Creator::RepeatedByEdit {
  ZavPersistentCellInfra& infra;
  const ZavLiveBody& live;  // of the output
  ZavPersistentBody *object, *output;
  const ZavMathTransformation& step;
  short count;
  bool agree = true;  // none belongs to several instances

  std::vector<Image> Find(const ZavCellManifold& reference) {
    std::map<ZavCellManifold*, std::set<int>> numbers;
    std::vector<Image> images;
    for (ZavCell* origin : reference.GetCells()) {
      ZavListPtrZavCell cells;
      std::vector<int> types;
      ZavPersistentCellCellFollower(&infra, {object}, output)
          .GetCellsRepresentationsInOutputBodyWithTypes({origin}, cells, types);
      for (int c = 1; c <= cells.Size(); ++c) {
        ZavCellManifold* image = cells[c]->GetAsFace() ? live.GetCellManifold(cells[c]) : nullptr;
        if (!image) continue;
        const int number = InstanceOf(origin, cells[c], types[c - 1]);
        // One pair of manifold and number is reported once, however many cells lead to it.
        if (numbers[image].insert(number).second) images.push_back({image, number});
      }
    }
    for (auto& [image, of] : numbers) {
      // -1 says nothing about the instance and cannot contradict: {-1, 2} agrees, {1, 2} does not.
      // Once false, the flag stays false for the references that follow.
      of.erase(-1);
      agree &= of.size() < 2;
    }
    return images;
  }

  // A new face with a number belongs to that instance, one without to the instance on whose place it lies.
  int InstanceOf(ZavCell* origin, ZavCell* image, int number) const {
    // A number other than 0 is taken as given. 0 can also come with a new face, so it needs a
    // closer look unless the face is the origin itself.
    if (number != 0 || origin == image) return number;
    ZavListPtrZavCell same;
    infra.GetCellImages(origin, object, output, same);
    if (same.Contains(image)) return 0;
    ZavListPtrZavFace faces;
    live.GetCellManifold(image)->GetFaces(faces);
    ZavMathPoint at = origin->GetAsFace()->GetInnerPoint();
    for (int k = 1; k < count; ++k) {
      // The steps add up: with a step of 10 along x and a count of 4, a point at x = 0 is tried at
      // 10, 20 and 30. The first place covered by the manifold gives the number.
      at = step * at;
      if (std::ranges::any_of(faces, [&](const ZavFace* face) { return face->Locate(at) <= 0; })) return k;
    }
    return -1;
  }
};

HRESULT Creator::CreateFromHistory() {
  auto* manager = dynamic_cast<ZavPersistentCellsBasedCellManifoldsManager*>(GetManager());
  if (!manager || !manager->GetOutputLiveBody()) return E_FAIL;
  // Stops at the first failure; patterns declared for earlier objects stay.
  for (int i = 0; i < _InstanceObjects.Size(); ++i)
    if (CreateFromHistory(*manager, static_cast<size_t>(i)) != S_OK) return E_FAIL;
  return S_OK;
}

HRESULT Creator::CreateFromHistory(ZavPersistentCellsBasedCellManifoldsManager& manager, size_t place) const {
  if (place >= _Steps.size() || place >= _InstanceCounts.size()) return E_FAIL;
  const ZavMathTransformation& step = _Steps[place];
  const short count = _InstanceCounts[place];
  if (count < 1 || !step.IsIsometry() || step.IsMirroring()) return E_FAIL;
  ZavPersistentCellInfra& infra = _Infra ? *_Infra : *manager.GetPersistentCellInfra();
  ZavLiveBody& live = *manager.GetOutputLiveBody();
  ZavPersistentBody* object = _InstanceObjects[static_cast<int>(place) + 1];
  const ZavLiveBody* instance = ZavLiveBody::GetLiveBody(infra.GetBodyFromPersistentBody(object));
  if (!instance) ZAV_THROW(InvalidInternalData);

  // Lives outside the search function and is captured by reference, so that agree can still be
  // read after Declare has run the searches.
  RepeatedByEdit repeated{infra, live, object, manager.GetOutputPersistentBody(), step, count};
  const FindImages find = [&](const ZavCellManifold& reference) { return repeated.Find(reference); };
  const int type = place < _BuildingTypes.size() ? _BuildingTypes[place] : ZavPatternBuilding_Created;
  const SharedPtr<Specification> specification = Specify(count, step, type, _ExplicitType);
  ZavCellManifoldGroup* pattern = nullptr;
  if (Declare(live, *instance, find, specification.get(), pattern) != S_OK) return E_FAIL;
  // An output manifold that belongs to two instances spoils the division, so the groups are taken
  // back and the whole pattern fails.
  if (!repeated.agree) {
    if (pattern) ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(live, pattern);
    return E_FAIL;
  }
  DumpPatternGraph(pattern, live.GetBody(), GetFYNTraceOuput(3, 10));
  return S_OK;
}
