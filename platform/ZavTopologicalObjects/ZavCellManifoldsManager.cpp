/*
 * Gives the output body a live body made from those of the inputs. CreateImageManifolds drives it:
 * cells are followed into the output, cell manifolds are shared or remade, faces still without one
 * are grouped, features are carried over, and then the agents run and the journal is told. The
 * steps share _Live, the live body being filled, and _Images, which maps each input manifold that
 * was not shared to its successors. Agents have to be added before that call.
 */
#include "ZavCellManifoldsManager.h"

#include "ShapeQueriesKernel.h"
#include "TopologicalBasic.h"
#include "ZavBody.h"
#include "ZavBodyKernel.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"

#include <algorithm>
#include <unordered_set>

ZavCellManifoldsManager::ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, Follow follow)
    : _Output(output), _Inputs(inputs), _Follow(std::move(follow)) {}

// What a journal says of a cell; a cell that it does not name is the same object, if it is still there.
static ZavCellManifoldsManager::Follow Along(const ZavHoxJournalList* journal, const ZavBody* output) {
  // Captures the two pointers, not what they point to, so the journal and the output have to
  // outlive the use of this function.
  return [=](ZavCell* cell, ZavListPtrZavCell& images) {
    ZavListPtrZavGeometry lasts;
    ZavListPtr<ZavHoxJournalItem> about;
    if (journal) journal->SearchReportsAbout(cell, about);
    // A report replaces a cell only if it names the cell among its first objects and is not a
    // creation.
    const bool replaced = std::any_of(about.begin(), about.end(), [&](const ZavHoxJournalItem* item) {
      return item->GetType() != ZavJournal_Creation && item->GetFirstObjs().Contains(cell);
    });
    if (!replaced) {
      if (output->Contains(cell)) images.AppendIfAbsent(cell);
      return;
    }
    // Reached only with a journal: without one there are no reports, and nothing counts as
    // replaced.
    journal->FindLasts(cell, lasts);
    for (ZavGeometry* last : lasts)
      if (ZavCell* image = ZavCast<ZavCell>(last); image && image->GetDimension() == cell->GetDimension() && output->Contains(image))
        images.AppendIfAbsent(image);
  };
}

ZavCellManifoldsManager::ZavCellManifoldsManager(ZavBody* output, const ZavListPtrZavBody& inputs, const ZavHoxJournalList* journal)
    : ZavCellManifoldsManager(output, inputs, Along(journal, output)) {}

ZavCellManifoldsManager::~ZavCellManifoldsManager() = default;

HRESULT ZavCellManifoldsManager::AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
  if (!agent) return E_FAIL;
  agent->SetManager(this);
  _Agents.push_back(std::move(agent));
  return S_OK;
}

HRESULT ZavCellManifoldsManager::CreateImageManifolds(ZavHoxJournalList* manifoldJournal) {
  if (!_Output) return E_FAIL;
  // The output receives the new live body in the last step, so an agent that answers E_FAIL keeps
  // it from being installed.
  auto made = std::make_unique<ZavLiveBody>(_Output);
  _Live = made.get();
  ZavListPtr<const ZavLiveBody> inputs;
  for (const ZavBody* body : _Inputs)
    if (const ZavLiveBody* live = body ? body->GetLiveBody() : nullptr) inputs.Append(live);

  // The order matters: new faces are those that no input's manifold has claimed, and features can
  // be carried only once _Images is complete for their input.
  for (const ZavLiveBody* input : inputs) CarryCellManifolds(*input);
  AddMissingCellManifolds();
  for (const ZavLiveBody* input : inputs) CarryDeclarativeManifolds(*input);
  // Lists count from 1, so the first input with a live body decides.
  if (inputs.Size() > 0) _Live->SetIndustry(inputs[1]->GetIndustry());

  // Low priorities run first; agents of equal priority keep the order in which they were added.
  std::stable_sort(_Agents.begin(), _Agents.end(),
                   [](const auto& a, const auto& b) { return a->GetPriority() < b->GetPriority(); });
  for (const auto& agent : _Agents)
    if (agent->CreateImageManifolds() == E_FAIL) return E_FAIL;

  if (manifoldJournal) {
    ZavHoxJournalList::Images images;
    std::unordered_set<const ZavCellManifold*> carried;
    for (const ZavLiveBody* input : inputs)
      for (const auto& manifold : input->_CellManifolds) {
        const auto found = _Images.find(manifold.get());
        // No entry means that the manifold itself was shared, so there is no change to report.
        if (found == _Images.end()) continue;
        // An empty entry means that no cell is left; the null image tells the journal so.
        if (found->second.IsEmpty()) images.emplace_back(manifold.get(), nullptr);
        for (ZavCellManifold* image : found->second) images.emplace_back(manifold.get(), image), carried.insert(image);
      }
    manifoldJournal->ReportImages(images);
    // _New also holds the images made for input manifolds; those were reported above and must not
    // appear as creations too.
    for (ZavCellManifold* manifold : _New)
      if (!carried.contains(manifold)) manifoldJournal->ReportCreation({manifold});
  }
  _Output->SetLiveBody(std::move(made));
  return S_OK;
}

// A manifold is shared when nothing of it changed, nor of any feature that it belongs to: the feature would need a new object,
// and a cell manifold knows one feature only.
void ZavCellManifoldsManager::CarryCellManifolds(const ZavLiveBody& input) {
  std::unordered_map<const ZavCellManifold*, ZavListPtrZavCell> changed;
  for (const auto& manifold : input._CellManifolds) {
    ZavListPtrZavCell images;
    for (ZavCell* cell : manifold->GetCells()) _Follow(cell, images);
    // Following the cells of an untouched manifold gives back the same list.
    if (!(images == manifold->GetCells())) changed[manifold.get()] = images;
  }
  // Change spreads through features until a round adds nothing. If a feature owns A and B and A
  // changed, B needs a new object too; a second feature that has B as context then has its own
  // manifolds replaced as well. It ends because each further round requires a newly added
  // manifold.
  for (bool more = !changed.empty(); more;) {
    more = false;
    for (const auto& feature : input._DeclarativeManifolds) {
      ZavListPtrZavCellManifold named = feature->GetCellManifolds();
      feature->GetContextCellManifolds(named);
      if (std::none_of(named.begin(), named.end(), [&](auto* each) { return changed.contains(each); })) continue;
      // try_emplace keeps the followed cells of a manifold already listed; one added here keeps
      // its cells and changes only its object.
      for (const ZavCellManifold* own : feature->GetCellManifolds())
        if (changed.try_emplace(own, own->GetCells()).second) more = true;
    }
  }
  for (const auto& manifold : input._CellManifolds) {
    const auto found = changed.find(manifold.get());
    if (found == changed.end()) {
      _Live->AddCellManifold(manifold);
      continue;
    }
    // This creates the entry even if it stays empty, which is how a vanished manifold is told from
    // a shared one.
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
    const auto image = std::make_shared<ZavCellManifold>(_Output->GetFactory(), 0, cells);
    _Live->AddCellManifold(image);
    images.Append(image.get());
    _New.Append(image.get());
  }
}

// New faces get manifolds of their own; pieces of one surface that run on smoothly get one together.
void ZavCellManifoldsManager::AddMissingCellManifolds() {
  ZavListPtrZavFace faces;
  _Output->GetAllFaces(faces);
  std::unordered_set<const ZavFace*> missing;
  for (const ZavFace* face : faces)
    if (!_Live->GetCellManifold(face)) missing.insert(face);
  // Walks the list rather than the set, so the order of the new manifolds does not depend on
  // hashing.
  for (ZavFace* seed : faces) {
    if (!missing.erase(seed)) continue;
    ZavListPtrZavCell piece{seed};
    // The piece grows while it is walked, so neighbours of neighbours are reached too.
    for (int i = 1; i <= piece.Size(); ++i) {
      ZavFace* face = piece[i]->GetAsFace();
      ZavListPtrZavCell edges;
      face->GetCells(1, edges);
      for (ZavCell* edge : edges) {
        ZavFace* next = _Output->GetAdjacentFace(face, edge->GetAsEdge());
        if (!next || !missing.contains(next)) continue;
        // Comparing the surface objects is cheap and spares the geometric test when they are the
        // same.
        if (next->GetSurface() != face->GetSurface() && !OnSameSurface(ZavFaceOf(*face), ZavFaceOf(*next))) continue;
        // Taken out as soon as it is added, so a face reached over two edges is not added twice.
        missing.erase(next);
        piece.Append(next);
      }
    }
    const auto manifold = std::make_shared<ZavCellManifold>(_Output->GetFactory(), 0, piece);
    _Live->AddCellManifold(manifold);
    _New.Append(manifold.get());
  }
}

void ZavCellManifoldsManager::CarryDeclarativeManifolds(const ZavLiveBody& input) {
  for (const auto& feature : input._DeclarativeManifolds) {
    ZavListPtrZavCellManifold named = feature->GetCellManifolds();
    feature->GetContextCellManifolds(named);
    // A feature can be shared only if all manifolds it names, its own and its context, were
    // shared.
    if (std::none_of(named.begin(), named.end(), [&](auto* each) { return _Images.contains(each); })) {
      _Live->AddDeclarativeManifold(feature);
      continue;
    }
    // Entry i holds the images of named[i], own manifolds before context; StillFits and
    // CreateImage receive them in this order.
    std::vector<ZavListPtrZavCellManifold> images;
    for (ZavCellManifold* each : named) {
      const auto found = _Images.find(each);
      images.push_back(found == _Images.end() ? ZavListPtrZavCellManifold{each} : found->second);
    }
    // A feature that no longer fits is listed as not up to date and left out, while its cell
    // manifolds stay in the live body.
    if (!StillFits(*feature, images)) {
      _NotUpToDate.Append(feature.get());
      continue;
    }
    if (std::shared_ptr<ZavDeclarativeManifold> image = feature->CreateImage(_Output->GetFactory(), images))
      _Live->AddDeclarativeManifold(std::move(image));
  }
}

namespace {

// Whether the faces still meet a side smoothly somewhere.
bool TouchesSmoothly(const ZavBody& body, const ZavListPtrZavFace& strip, const ZavListPtrZavFace& side) {
  for (ZavFace* face : strip) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      const ZavFace* next = body.GetAdjacentFace(face, edge->GetAsEdge());
      // One smooth edge is enough; the strip may have lost the rest of its contact.
      if (next && side.Contains(next) && TopologicalBasic::IsSmoothEdge(nullptr, edge->GetAsEdge(), face, &body)) return true;
    }
  }
  return false;
}

bool BendsLike(const ZavFace& face, double radius) {
  const TopoDS_Face shape = ZavFaceOf(face);
  const SurfacePoint middle = EvaluateFace(shape, InnerParameter(shape));
  // The sign is dropped, so hollow and bulging faces both fit. With radius 5 a curvature of 0.201
  // gives 1.005 and passes, 0.19 gives 0.95 and fails.
  return std::any_of(std::begin(middle.curvature), std::end(middle.curvature),
                     [&](double curvature) { return std::abs(std::abs(curvature) * radius - 1) < 0.01; });
}

ZavListPtrZavFace FacesOf(const std::vector<ZavListPtrZavCellManifold>& images, int from, int count) {
  ZavListPtrZavFace faces;
  for (int i = from; i < from + count; ++i)
    for (const ZavCellManifold* manifold : images[i]) manifold->GetFaces(faces);
  return faces;
}

}  // namespace

// Only what a feature is declared to be is tested, on its faces in the output.
bool ZavCellManifoldsManager::StillFits(const ZavDeclarativeManifold& feature,
                                        const std::vector<ZavListPtrZavCellManifold>& images) const {
  // The images are read as own manifolds, then first supports, then second ones: with 1, 2 and 1
  // of them, the entries are 0, 1 to 2, and 3.
  const int own = feature.GetCellManifolds().Size();
  const ZavListPtrZavFace faces = FacesOf(images, 0, own);
  if (faces.IsEmpty()) return true;  // gone with its faces, which the journal tells
  const auto* fillet = ZavCast<ZavBoneFillet>(&feature);
  if (!fillet) return true;
  const int first = fillet->GetDefinition().firstSupports.Size(), second = fillet->GetDefinition().secondSupports.Size();
  // A side declared without supports is not tested.
  if (first && !TouchesSmoothly(*_Output, faces, FacesOf(images, own, first))) return false;
  if (second && !TouchesSmoothly(*_Output, faces, FacesOf(images, own + first, second))) return false;
  // A fillet of varying radius has no single value to compare with, so its contacts decide alone.
  return !fillet->IsConstant() ||
         std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) { return BendsLike(*face, fillet->GetRadius()); });
}
