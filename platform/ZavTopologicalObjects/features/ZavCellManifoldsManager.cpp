#include "ZavCellManifoldsManager.h"

#include <algorithm>
#include <array>
#include <unordered_set>

#include "SurfaceFormKernel.h"
#include "ZavBody.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManagerKernel.h"
#include "ZavFaceSetBorders.h"
#include "ZavHoxJournalList.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloFilletUtilities.h"

ZavCellManifoldsManager::ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, Follow follow)
    : _Output(output), _Inputs(inputs), _Follow(std::move(follow)) {}

// What a journal says of a cell; a cell that it does not name is the same object, if it is still there.
static ZavCellManifoldsManager::Follow Along(const ZavHoxJournalList* journal, const ZavBody* output) {
  return [=](ZavCell* cell, ZavListPtrZavCell& images) {
    ZavListPtrZavGeometry lasts;
    ZavListPtr<ZavHoxJournalItem> about;
    if (journal) journal->SearchReportsAbout(cell, about);
    const bool replaced = std::any_of(about.begin(), about.end(), [&](const ZavHoxJournalItem* item) {
      return item->GetType() != ZavJournal_Creation && item->GetFirstObjs().Contains(cell);
    });
    if (!replaced) {
      if (output->Contains(cell)) images.AppendIfAbsent(cell);
      return;
    }
    journal->FindLasts(cell, lasts);
    for (ZavGeometry* last : lasts)
      if (ZavCell* image = ZavCast<ZavCell>(last);
          image && image->GetDimension() == cell->GetDimension() && output->Contains(image))
        images.AppendIfAbsent(image);
  };
}

ZavCellManifoldsManager::ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs,
                                                 const ZavHoxJournalList* journal)
    : ZavCellManifoldsManager(output, inputs, Along(journal, output)) {}

ZavCellManifoldsManager::~ZavCellManifoldsManager() = default;

HRESULT ZavCellManifoldsManager::AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
  if (!agent) return E_FAIL;
  agent->SetManager(this);
  _Agents.push_back(std::move(agent));
  return S_OK;
}

namespace {

// Agents ask the body for its representation, so it gets the new one before they run. When they fail or throw, it has
// the old one again.
class Attachment {
 public:
  Attachment(ZavBody& body, std::unique_ptr<ZavLiveBody> live) : _Body(body) {
    if (body.GetLiveBody()) _Before = std::make_unique<ZavLiveBody>(*body.GetLiveBody());
    body.SetLiveBody(std::move(live));
  }
  ~Attachment() {
    if (!_Kept) _Body.SetLiveBody(std::move(_Before));
  }
  void Keep() { _Kept = true; }

 private:
  ZavBody& _Body;
  std::unique_ptr<ZavLiveBody> _Before;
  bool _Kept = false;
};

}  // namespace

HRESULT ZavCellManifoldsManager::CreateImageManifolds(ZavHoxJournalList* manifoldJournal) {
  if (!_Output) return E_FAIL;
  auto made = std::make_unique<ZavLiveBody>(_Output);
  _Live = made.get();
  ZavListPtr<const ZavLiveBody> inputs;
  for (const ZavBody* body : _Inputs)
    if (const ZavLiveBody* live = body ? body->GetLiveBody() : nullptr) inputs.Append(live);

  for (const ZavLiveBody* input : inputs) CarryCellManifolds(*input);
  AddMissingCellManifolds();
  for (const ZavLiveBody* input : inputs) CarryDeclarativeManifolds(*input);
  for (const ZavLiveBody* input : inputs) CarryGroups(*input, {}, nullptr), CarryLabels(*input);
  if (inputs.Size() > 0) _Live->SetIndustry(inputs[1]->GetIndustry()), _Live->SetDRepOptions(inputs[1]->_Options);

  ZavHoxJournalList report;
  if (manifoldJournal) ReportCellManifolds(inputs, report);
  Attachment attachment(*_Output, std::move(made));
  if (!RunAgents()) return E_FAIL;
  KeepThoseFoundAgain();
  KeepThoseWithoutSide();
  attachment.Keep();
  if (manifoldJournal) report.Duplicate(manifoldJournal);
  return S_OK;
}

HRESULT ZavCellManifoldsManager::CreateImageManifoldGroups(ZavHoxJournalList* groupJournal) {
  _Live = _Output ? _Output->GetLiveBody() : nullptr;
  if (!_Live) return E_FAIL;
  Layers present;
  for (const auto& group : _Live->_Groups) present.AppendIfAbsent(group->GetLayer());
  for (const ZavBody* body : _Inputs) {
    const ZavLiveBody* input = body ? body->GetLiveBody() : nullptr;
    if (!input || input == _Live) continue;
    for (const auto& manifold : input->_CellManifolds) {
      ZavListPtrZavCell cells;
      ZavListPtrZavCellManifold images;
      for (ZavCell* cell : manifold->GetCells()) _Follow(cell, cells);
      _Live->GetCellManifolds(cells, images);
      if (!(images == ZavListPtrZavCellManifold{manifold.get()})) _Images[manifold.get()] = images;
    }
    CarryGroups(*input, present, groupJournal);
  }
  if (!RunAgents()) return E_FAIL;
  std::erase_if(_Live->GetLabels(), [&](const auto& label) { return !_Live->Contains(label.manifold); });
  for (const ZavBody* body : _Inputs)
    if (const ZavLiveBody* input = body ? body->GetLiveBody() : nullptr; input && input != _Live) CarryLabels(*input);
  return S_OK;
}

bool ZavCellManifoldsManager::RunAgents() {
  std::stable_sort(_Agents.begin(), _Agents.end(),
                   [](const auto& a, const auto& b) { return a->GetPriority() < b->GetPriority(); });
  return std::none_of(_Agents.begin(), _Agents.end(),
                      [](const auto& agent) { return agent->CreateImageManifolds() == E_FAIL; });
}

void ZavCellManifoldsManager::ReportCellManifolds(const ZavListPtr<const ZavLiveBody>& inputs,
                                                  ZavHoxJournalList& journal) const {
  ZavHoxJournalList::Images images;
  std::unordered_set<const ZavCellManifold*> carried;
  for (const ZavLiveBody* input : inputs)
    for (const auto& manifold : input->_CellManifolds) {
      const auto found = _Images.find(manifold.get());
      if (found == _Images.end()) continue;
      if (found->second.IsEmpty()) images.emplace_back(manifold.get(), nullptr);
      for (ZavCellManifold* image : found->second) images.emplace_back(manifold.get(), image), carried.insert(image);
    }
  journal.ReportImages(images);
  for (ZavCellManifold* manifold : _New)
    if (!carried.contains(manifold)) journal.ReportCreation({manifold});
}

void ZavCellManifoldsManager::GetImages(ZavCellManifold* manifold, ZavListPtrZavCellManifold& images) const {
  const auto found = _Images.find(manifold);
  if (found == _Images.end())
    images.AppendIfAbsent(manifold);
  else
    images.AppendIfAbsent(found->second);
}

// A feature that names a changed manifold needs a new object, and so do its own manifolds, because each knows one
// feature only; this in turn concerns the features that name those.
void ZavCellManifoldsManager::SpreadToFeatures(const ZavLiveBody& input, Changed& changed) {
  std::unordered_map<const ZavCellManifold*, std::vector<const ZavDeclarativeManifold*>> naming;
  for (const auto& feature : input._DeclarativeManifolds) {
    ZavListPtrZavCellManifold named = feature->GetCellManifolds();
    feature->GetContextCellManifolds(named);
    for (const ZavCellManifold* each : named) naming[each].push_back(feature.get());
  }
  std::vector<const ZavCellManifold*> left;
  for (const auto& [manifold, images] : changed) left.push_back(manifold);
  while (!left.empty()) {
    const auto found = naming.find(left.back());
    left.pop_back();
    if (found == naming.end()) continue;
    for (const ZavDeclarativeManifold* feature : found->second)
      for (const ZavCellManifold* own : feature->GetCellManifolds())
        if (changed.try_emplace(own, own->GetCells()).second) left.push_back(own);
  }
}

// A plain face that a skin of many forms replaced lives on in the first of these alone: the others are new.
static void KeepOneSurface(const ZavCellManifold& manifold, ZavListPtrZavCell& cells) {
  if (cells.Size() < 2 || !ZavCast<ZavCanonicManifold>(manifold.GetDeclarativeManifold())) return;
  ZavListPtrZavCell kept;
  const ZavFace* first = cells[1]->GetAsFace();
  for (ZavCell* cell : cells) {
    const ZavFace* face = cell->GetAsFace();
    if (!first || !face || face->GetSurface() == first->GetSurface() ||
        OnSameSurface(ZavFaceOf(*first), ZavFaceOf(*face)))
      kept.Append(cell);
  }
  cells = kept;
}

// A wall between two volumes is no piece of the side that it is flush with, nor of the wall to a third one.
static bool BoundSameVolumes(const ZavBody& body, const ZavFace* a, const ZavFace* b) {
  ZavListPtrZavCell ofA, ofB;
  body.GetBoundedCells(a, ofA);
  body.GetBoundedCells(b, ofB);
  return ofA.IsSameSet(ofB);
}

// The faces of one surface that run on smoothly from one of them; they leave the others.
static ZavListPtrZavCell TakePiece(const ZavBody& body, ZavFace* seed, std::unordered_set<const ZavFace*>& others) {
  others.erase(seed);
  ZavListPtrZavCell piece{seed};
  for (int i = 1; i <= piece.Size(); ++i) {
    ZavFace* face = piece[i]->GetAsFace();
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      ZavFace* next = body.GetAdjacentFace(face, edge->GetAsEdge());
      if (!next || !others.contains(next)) continue;
      if (next->GetSurface() != face->GetSurface() && !OnSameSurface(ZavFaceOf(*face), ZavFaceOf(*next))) continue;
      if (!BoundSameVolumes(body, face, next)) continue;
      others.erase(next);
      piece.Append(next);
    }
  }
  return piece;
}

// A flat face that was cut apart, as by a groove, is several from then on: one bank may rise alone. What is left of a
// bore stays one, unless it is in other volumes.
static std::vector<ZavListPtrZavCell> PiecesOf(const ZavBody& body, const ZavListPtrZavCell& cells,
                                               bool roundsStayOne = true) {
  std::unordered_set<const ZavFace*> others;
  for (ZavCell* cell : cells) others.insert(cell->GetAsFace());
  if (others.size() < 2 || others.contains(nullptr)) return {cells};
  std::vector<ZavListPtrZavCell> pieces;
  for (ZavCell* cell : cells) {
    if (!others.contains(cell->GetAsFace())) continue;
    const ZavListPtrZavCell piece = TakePiece(body, cell->GetAsFace(), others);
    const auto whole = std::ranges::find_if(pieces, [&](const ZavListPtrZavCell& other) {
      return roundsStayOne && !cell->GetAsFace()->GetSurface()->IsPlane() &&
             BoundSameVolumes(body, cell->GetAsFace(), other[1]->GetAsFace());
    });
    whole == pieces.end() ? pieces.push_back(piece) : whole->Append(piece);
  }
  return pieces;
}

// The sides of a round or bevel.
static std::array<ZavListPtrZavCellManifold, 2> SidesOf(const ZavDeclarativeManifold* feature) {
  std::array<ZavListPtrZavCellManifold, 2> sides;
  if (const auto* fillet = ZavCast<ZavBoneFillet>(feature)) fillet->GetSupports(sides[0], sides[1]);
  if (const auto* chamfer = ZavCast<ZavBoneChamfer>(feature)) chamfer->GetSupports(sides[0], sides[1]);
  return sides;
}

// Whether a round or bevel lacks one of them. Two equal rounds may be one face then, until the side comes back.
static bool IsHalf(const ZavDeclarativeManifold& feature) {
  const auto [first, second] = SidesOf(&feature);
  return first.IsEmpty() != second.IsEmpty();
}

// A manifold is shared when nothing of it changed, nor of any feature that it belongs to.
void ZavCellManifoldsManager::CarryCellManifolds(const ZavLiveBody& input) {
  Changed changed;
  for (const auto& manifold : input._CellManifolds) {
    ZavListPtrZavCell images;
    for (ZavCell* cell : manifold->GetCells()) _Follow(cell, images);
    if (!(images == manifold->GetCells())) changed[manifold.get()] = images;
  }
  for (const auto* features : {&_NotToBeShared, &_TypeChangeAllowed})
    for (const ZavDeclarativeManifold* feature : *features)
      for (const ZavCellManifold* own : feature->GetCellManifolds())
        if (input.Contains(own)) changed.try_emplace(own, own->GetCells());
  if (!changed.empty()) SpreadToFeatures(input, changed);
  for (const auto& manifold : input._CellManifolds) {
    const auto found = changed.find(manifold.get());
    if (found == changed.end()) {
      _Live->AddCellManifold(manifold);
      continue;
    }
    ZavListPtrZavCellManifold& images = _Images[manifold.get()];
    ZavListPtrZavCell cells;
    for (ZavCell* cell : found->second) {
      // Cells that were merged belong to the manifold that came first.
      if (ZavCellManifold* taken = _Live->GetCellManifold(cell))
        images.AppendIfAbsent(taken);
      else
        cells.Append(cell);
    }
    if (cells.IsEmpty()) continue;
    KeepOneSurface(*manifold, cells);
    const ZavDeclarativeManifold* const meaning = manifold->GetDeclarativeManifold();
    const bool isPlain = ZavCast<ZavCanonicManifold>(meaning),
               isHalf = ZavCast<ZavBoneFillet>(meaning) && IsHalf(*meaning);
    for (const ZavListPtrZavCell& piece : isPlain || isHalf ? PiecesOf(*_Output, cells, isPlain) : std::vector{cells})
      images.Append(AddNew(piece));
  }
}

ZavCellManifold* ZavCellManifoldsManager::AddNew(const ZavListPtrZavCell& cells) {
  const auto manifold = std::make_shared<ZavCellManifold>(_Output->GetFactory(), 0, cells);
  _Live->AddCellManifold(manifold);
  _New.Append(manifold.get());
  _Own.insert(manifold.get());
  return manifold.get();
}

// New faces get manifolds of their own; pieces of one surface that run on smoothly get one together.
void ZavCellManifoldsManager::AddMissingCellManifolds() {
  ZavListPtrZavFace faces;
  _Output->GetAllFaces(faces);
  std::unordered_set<const ZavFace*> missing;
  for (const ZavFace* face : faces)
    if (!_Live->GetCellManifold(face)) missing.insert(face);
  for (ZavFace* seed : faces) {
    if (missing.contains(seed)) _Unknown.Append(AddNew(TakePiece(*_Output, seed, missing)));
  }
}

// Whether a round that ran on from edge to edge ends at a sharp corner on the way now, as where the one between them
// has gone: then these are several.
static bool HasFallenApart(const ZavDeclarativeManifold& feature, const std::vector<ZavListPtrZavCellManifold>& images,
                           const ZavBody& input, const ZavBody& output) {
  const int own = feature.GetCellManifolds().Size();
  if (!ZavCast<ZavBoneFillet>(&feature) || own < 2) return false;
  ZavListPtrZavFace before, now;
  feature.GetFaces(before);
  for (int i = 0; i < own; ++i)
    for (const ZavCellManifold* image : images[i]) image->GetFaces(now);
  ZavListPtrZavEdge corners, cornersBefore;
  ZavFaceSetBorders::GetInternalSharpEdges(now, &output, corners);
  if (corners.IsEmpty()) return false;
  ZavFaceSetBorders::GetInternalSharpEdges(before, &input, cornersBefore);
  return cornersBefore.IsEmpty();
}

// Whether a round or bevel has used up one of its sides, now or before, together with the next one.
static bool LacksSide(const ZavDeclarativeManifold& feature, const std::vector<ZavListPtrZavCellManifold>& images) {
  const auto [first, second] = SidesOf(&feature);
  const auto isGone = [](auto from, auto to) {
    return std::all_of(from, to, [](const auto& each) { return each.IsEmpty(); });
  };
  const auto begin = images.begin() + feature.GetCellManifolds().Size(), middle = begin + first.Size();
  return (first.Size() > 0 || second.Size() > 0) && isGone(begin, middle) != isGone(middle, middle + second.Size());
}

void ZavCellManifoldsManager::CarryDeclarativeManifolds(const ZavLiveBody& input) {
  for (const auto& feature : input._DeclarativeManifolds) {
    ZavListPtrZavCellManifold named = feature->GetCellManifolds();
    feature->GetContextCellManifolds(named);
    if (std::none_of(named.begin(), named.end(), [&](auto* each) { return _Images.contains(each); })) {
      _Live->AddDeclarativeManifold(feature);
      _ImageOfFeature[feature.get()] = feature.get();
      continue;
    }
    std::vector<ZavListPtrZavCellManifold> images(named.Size());
    for (int i = 1; i <= named.Size(); ++i) GetImages(named[i], images[i - 1]);
    // Where faces of several features were merged, the first one stays; what is shared with an input keeps its meaning.
    bool taken = false;
    for (int i = 0; i < feature->GetCellManifolds().Size(); ++i) {
      ZavListPtrZavCellManifold free;
      for (ZavCellManifold* image : images[i])
        if (_Own.contains(image) && !image->GetDeclarativeManifold()) free.Append(image);
      taken |= free.Size() < images[i].Size();
      images[i] = free;
    }
    if (taken && std::all_of(images.begin(), images.begin() + feature->GetCellManifolds().Size(),
                             [](const auto& each) { return each.IsEmpty(); }))
      continue;
    if (_TypeChangeAllowed.Contains(feature.get())) {
      for (int i = 0; i < feature->GetCellManifolds().Size(); ++i)
        for (ZavCellManifold* image : images[i])
          if (std::shared_ptr<ZavDeclarativeManifold> plain =
                  ZavCanonicManifold::Describe(_Output->GetFactory(), {image}))
            _Live->AddDeclarativeManifold(std::move(plain));
      continue;
    }
    if (!_Transformation && LacksSide(*feature, images)) {  // it may have another one, or have got it back
      for (int i = 0; i < feature->GetCellManifolds().Size(); ++i) _Unknown.AppendIfAbsent(images[i]);
      _WithoutSide.emplace_back(feature.get(), images);
      continue;
    }
    if (!StillFits(*feature, images)) {
      // The back of a wall only grew or shrank with it.
      if (!ZavRiloFilletUtilities::IsBackOfWall(feature->GetAsBoneFillet())) _NotUpToDate.Append(feature.get());
      for (int i = 0; i < feature->GetCellManifolds().Size(); ++i) _Unknown.AppendIfAbsent(images[i]);
      continue;
    }
    if (HasFallenApart(*feature, images, *input.GetBody(), *_Output)) {
      for (int i = 0; i < feature->GetCellManifolds().Size(); ++i) _Unknown.AppendIfAbsent(images[i]);
      continue;
    }
    if (std::shared_ptr<ZavDeclarativeManifold> image = feature->CreateImage(_Output->GetFactory(), images)) {
      if (_Transformation) image->Transform(*_Transformation);
      _ImageOfFeature[feature.get()] = image.get();
      _Live->AddDeclarativeManifold(std::move(image));
    }
  }
}

// The same pattern on a moved copy of its body.
static SharedPtr<ZavPatternManifoldSpecificationAttribute> MovedPattern(
    const ZavPatternManifoldSpecificationAttribute& pattern, const ZavMathTransformation& move) {
  using Specification = ZavPatternManifoldSpecificationAttribute;
  ZavMathTransformation back;
  if (move.GetInverse(back) != S_OK) return SharedPtr<Specification>::Take(new Specification(pattern));
  const short count = pattern.GetNumberOfInstances();
  const int building = pattern.GetPatternBuildingType(), type = pattern.GetPatternType();
  const double angle = move.IsMirroring() ? -pattern.GetAngle() : pattern.GetAngle();
  const auto moved = SharedPtr<Specification>::Take(
      type == Specification::Translation ? new Specification(count, move * pattern.GetTranslation(), building)
      : type == Specification::Rotation
          ? new Specification(count, angle, move * pattern.GetAxis(), building)
          : new Specification(count, move * pattern.GetUnitaryTransformation() * back, building));
  for (short i = 0; i < count; ++i) {
    const ZavMathTransformation place = move * pattern.GetInstanceTransformation(i) * back;
    if (!moved->GetInstanceTransformation(i).IsSameAs(place)) moved->SetInstanceTransformation(i, place);
    if (const int status = pattern.GetInstanceActivationStatus(i); status != Specification::Active)
      moved->SetInstanceActivationStatus(i, status);
  }
  moved->SetExplicitType(pattern.GetExplicitType());
  moved->SetReferencePattern(pattern.GetReferencePattern());
  moved->SetPatternOfPatternIsBeingCreated(pattern.IsPatternOfPatternBeingCreated());
  return moved;
}

// Children come before the groups that hold them, in every representation.
void ZavCellManifoldsManager::CarryGroups(const ZavLiveBody& input, const Layers& present, ZavHoxJournalList* journal) {
  const auto follow = [&](ZavCellManifold* manifold, ZavListPtrZavCellManifold& images) {
    GetImages(manifold, images);
  };
  const auto imagesOf = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavCellManifold images;
    for (ZavCellManifold* manifold : manifolds) GetImages(manifold, images);
    return images;
  };
  for (const auto& group : input._Groups) {
    if (present.Contains(group->GetLayer())) continue;
    const ZavListPtrZavCellManifold own = imagesOf(group->GetCellManifolds());
    ZavListPtrZavCellManifoldGroup children;
    for (const ZavCellManifoldGroup* child : group->GetChildren())
      if (const auto image = _ImageOfFeature.find(child); image != _ImageOfFeature.end())
        children.Append(static_cast<ZavCellManifoldGroup*>(image->second));
    std::vector<SharedPtr<ZavManifoldAttribute>> attributes;
    for (const auto& attribute : group->GetManifoldAttributes()) {
      const auto* pattern = dynamic_cast<const ZavPatternManifoldSpecificationAttribute*>(attribute.get());
      if (pattern && _Transformation && !_Transformation->IsIdentity())
        attributes.emplace_back(MovedPattern(*pattern, *_Transformation).get());
      else
        attributes.push_back(attribute->CreateImage(follow));
    }
    const bool holds = std::all_of(attributes.begin(), attributes.end(), [](const auto& each) { return bool(each); });
    if (!holds || (own.IsEmpty() && children.IsEmpty())) {
      if (journal) journal->ReportDeletion(group.get());
      continue;
    }
    // Several inputs may know the same group.
    const auto same = std::find_if(_Live->_Groups.begin(), _Live->_Groups.end(), [&](const auto& known) {
      return known->GetLayer() == group->GetLayer() && known->GetCellManifolds() == own &&
             known->GetChildren() == children;
    });
    if (same != _Live->_Groups.end()) {
      _ImageOfFeature[group.get()] = same->get();
      continue;
    }
    const ZavListPtrZavCellManifold contextual = imagesOf(group->GetContextualCellManifolds());
    if (own == group->GetCellManifolds() && children == group->GetChildren() &&
        attributes == group->GetManifoldAttributes() && contextual == group->GetContextualCellManifolds()) {
      _ImageOfFeature[group.get()] = group.get();
      _Live->AddGroup(group);
      continue;
    }
    const auto image =
        std::make_shared<ZavCellManifoldGroup>(_Output->GetFactory(), 0, group->GetLayer(), own, children);
    for (const auto& attribute : attributes) image->SetManifoldAttribute(attribute.get());
    image->SetContextualCellManifolds(contextual, group->GetContextualFlags());
    _ImageOfFeature[group.get()] = image.get();
    _Live->AddGroup(image);
    if (journal) journal->ReportModification(group.get(), image.get());
  }
}

// A feature that was not carried but found again: of the same kind, on the same faces.
ZavDeclarativeManifold* ZavCellManifoldsManager::FindSame(const ZavDeclarativeManifold& feature) const {
  for (ZavCellManifold* own : feature.GetCellManifolds()) {
    ZavListPtrZavCellManifold images;
    GetImages(own, images);
    for (const ZavCellManifold* image : images)
      if (ZavDeclarativeManifold* now = image->GetDeclarativeManifold())
        if (_Live->Contains(now) && now->GetType() == feature.GetType()) return now;
  }
  return nullptr;
}

// Rounds and bevels that only have another side now, as a wall that came back beside them, fit as they did.
void ZavCellManifoldsManager::KeepThoseFoundAgain() {
  for (int i = _NotUpToDate.Size(); i > 0; --i) {
    ZavListPtrZavFace faces;
    if (const ZavDeclarativeManifold* now = FindSame(*_NotUpToDate[i])) now->GetFaces(faces);
    if (!faces.IsEmpty() && IsSameRibbon(*_NotUpToDate[i], faces)) _NotUpToDate.RemoveAt(i);
  }
}

// What has used up its side stays what it was, so that later edits know of that. Where two of them meet, each would
// pass for the side of the other, or both for the back of a wall.
void ZavCellManifoldsManager::KeepThoseWithoutSide() {
  ZavListPtrZavCellManifold all;
  for (const auto& [feature, images] : _WithoutSide)
    for (int i = 0; i < feature->GetCellManifolds().Size(); ++i) all.AppendIfAbsent(images[i]);
  // What has just come back between two bevels is still narrow, and passes for one of their edge.
  ZavListPtrZavDeclarativeManifold sides;
  for (const ZavCellManifold* manifold : _New)
    if (ZavDeclarativeManifold* found = manifold->GetDeclarativeManifold(); found && found->GetAsBoneChamfer()) {
      const auto [first, second] = SidesOf(found);
      const bool isBetween = !first.Intersection(all).IsEmpty() && !second.Intersection(all).IsEmpty();
      if (isBetween && found->GetCellManifolds().Intersection(all).IsEmpty()) sides.AppendIfAbsent(found);
    }
  for (ZavDeclarativeManifold* side : sides) _Live->RemoveDeclarativeManifold(side);
  for (const auto& [feature, images] : _WithoutSide) {
    if (ZavDeclarativeManifold* now = FindSame(*feature)) {
      ZavListPtrZavCellManifold named;
      now->GetContextCellManifolds(named);
      const bool isBack = ZavRiloFilletUtilities::IsBackOfWall(now->GetAsBoneFillet()) &&
                          !ZavRiloFilletUtilities::IsBackOfWall(feature->GetAsBoneFillet());
      const bool restsOnRibbon = std::any_of(named.begin(), named.end(), [&](const ZavCellManifold* side) {
        const ZavDeclarativeManifold* next = side->GetDeclarativeManifold();
        return all.Contains(side) || ZavCast<ZavBoneFillet>(next) || ZavCast<ZavBoneChamfer>(next);
      });
      if (!restsOnRibbon && !isBack) continue;
    }
    ZavListPtrZavFace faces;
    ZavListPtrZavDeclarativeManifold found;
    for (int i = 0; i < feature->GetCellManifolds().Size(); ++i)
      for (const ZavCellManifold* own : images[i]) {
        own->GetFaces(faces);
        if (own->GetDeclarativeManifold()) found.AppendIfAbsent(own->GetDeclarativeManifold());
      }
    if (faces.IsEmpty()) continue;
    if (!IsSameRibbon(*feature, faces)) {
      _NotUpToDate.Append(feature);
      continue;
    }
    for (ZavDeclarativeManifold* other : found) _Live->RemoveDeclarativeManifold(other);
    std::shared_ptr<ZavDeclarativeManifold> image = feature->CreateImage(_Output->GetFactory(), images);
    _ImageOfFeature[feature] = image.get();
    _Live->AddDeclarativeManifold(std::move(image));
  }
}

// A cell manifold that was split passes its name to the first piece.
void ZavCellManifoldsManager::CarryLabels(const ZavLiveBody& input) {
  for (const ZavLiveBody::Label& label : input.GetLabels()) {
    ZavManifold* image = nullptr;
    if (auto* manifold = ZavCast<ZavCellManifold>(label.manifold)) {
      ZavListPtrZavCellManifold images;
      GetImages(manifold, images);
      if (!images.IsEmpty()) image = images[1];
    } else if (const auto found = _ImageOfFeature.find(label.manifold); found != _ImageOfFeature.end()) {
      image = found->second;
    } else if (const auto* feature = ZavCast<ZavDeclarativeManifold>(label.manifold)) {
      image = FindSame(*feature);
    }
    std::vector<ZavLiveBody::Label>& labels = _Live->GetLabels();
    const auto isSame = [&](const auto& known) { return known.name == label.name && known.manifold == image; };
    if (image && std::none_of(labels.begin(), labels.end(), isSame))
      labels.push_back({label.name, image, label.parameterKeys});
  }
}
