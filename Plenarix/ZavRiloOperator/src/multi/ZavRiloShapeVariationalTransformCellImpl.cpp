/*
 * Gathers moves, fixed cells and value changes for a set of bodies, solves which geometry has to
 * follow, and hands each domain its share of the work. A run goes from the check of limit bodies
 * through MoveComputation, which records the solved moves in the cell context, to
 * CreateSingleOperators, which reads them back for each domain and makes an operator or leaves a
 * null entry. Cells may be given on an earlier body; FollowCells translates them to the edited
 * one. Labels reach the results through the journal, and a successful run still has to pass the
 * checks on fixed and moved cells.
 */
#include "ZavRiloShapeVariationalTransformCellImpl.h"

#include <algorithm>

#include "ChangeThenMove.h"
#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDeclarativeContext.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavVariationalManager.h"
#include "ZavWumBaseServices.h"
#include "ZavfynVariationalTransformCellContext.h"

using Impl = ZavRiloShapeVariationalTransformCellImpl;
using Context = ZavfynVariationalTransformCellContext;

Impl::ZavRiloShapeVariationalTransformCellImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                               ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration) {
  Start();
}
Impl::ZavRiloShapeVariationalTransformCellImpl(ZavGeoFactory* factory, const Bodies& bodies,
                                               ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration, infra) {
  Start();
}
void Impl::Start() {
  ReplacePersistentContext(std::make_unique<Context>(*this));
}

Context& Impl::GetCellContext() const {
  // The base class holds the context by its general type. Start has put one of the needed type
  // there; any other, or none, is an internal error and throws.
  ZavfynPersistentContext* context = GetPersistentContext();
  Context* own = context ? context->CastToVariationalTransformCellContext() : nullptr;
  if (!own) ZAV_THROW(InvalidInternalData);
  return *own;
}

// --- Inputs -----------------------------------------------------------------------------------------------------

void Impl::SetCellsToTransform(const ZavListPtrZavCell& cells, const ZavMathTransformation& transformation) {
  _CallingMode = Inputs::MoveCell, _CellsToTransform = cells, _Transformation = transformation;
}
void Impl::SetCellsToFix(const ZavListPtrZavCell& cells, bool ifPossible, CallingMode mode) {
  _CallingMode = mode, _CellsToFix = cells, _FixOnlyIfPossible = ifPossible;
}
void Impl::SetMathTransformation(const ZavMathTransformation& transformation) {
  _Transformation = transformation;
  // A new transformation drops the body that an earlier call had set as limit. SetUpToBody
  // therefore calls this method first and sets its body afterwards.
  SetUpToPersistentBody(nullptr);
}
void Impl::SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body) {
  SetMathTransformation(transformation);
  if (!body) return;
  SetUpToPersistentBody(AppendInputBodyInPersistentCellInfra(body));
  if (!GetUpToPersistentBody()) ZAV_THROW(InvalidInternalData);
  SetFullyDefinedForInputAndOutputObjects(false);
}

void Impl::AppendOtherTransformation(const Move& move) {
  // A cell belongs to the latest move that names it: with A and B stored, a call for B and C
  // leaves A alone and adds B and C. A set equal to the main cells overwrites the main move
  // instead; a partial overlap with them is taken out in MoveComputation.
  for (Move& each : _Others) each.cells.Remove(move.cells);
  std::erase_if(_Others, [](const Move& each) { return each.cells.IsEmpty(); });
  if (move.cells.IsSameSet(_CellsToTransform)) {
    _Transformation = move.transformation, filling = move.filling;
    return SetUpToPersistentBody(move.upTo);
  }
  _Others.push_back(move);
}

void Impl::AddSelectedCellsInInputList(const ZavListPtrZavCell& cells) {
  ZavListPtrZavCell& selected = _CellsToFix.IsEmpty() ? _CellsToTransform : _CellsToFix;
  // Lists count from 1, and the first cell alone decides whether the selection is new. An empty
  // list, or one led by null, adds nothing here but still reaches the base class.
  if (!cells.IsEmpty() && cells[1] && !selected.Contains(cells[1])) selected.Append(cells);
  ZavRiloShapeModifyFaceImpl::AddSelectedCellsInInputList(cells);
}

void Impl::AppendWorkBody(ZavBody* body, const ZavHoxJournalList* journal) {
  _WorkJournal.reset();
  if (journal) {
    _WorkJournal = std::make_shared<ZavHoxJournalList>(GetSoftwareConfiguration());
    journal->Duplicate(_WorkJournal.get());
  }
  // FollowCells uses this pair of source and work body to carry cells of the input over to the
  // work body. A null body gives up an earlier work body.
  _WorkSource = GetInputPersistentBody();
  _WorkBody = body ? GetPersistentCellInfra()->CreatePersistentBodyFromJournal(body, {_WorkSource}, _WorkJournal.get())
                   : nullptr;
  if (_WorkBody) GetPersistentCellInfra()->AppendInputPersistentBody(_WorkBody);  // it stays the caller's
}
void Impl::AppendPersistentWorkBody(ZavPersistentBody* body) {
  _WorkSource = GetInputPersistentBody(), _WorkBody = body;
}

void Impl::SetTrackedBodies(const Bodies& inputs, const Bodies& outputs) {
  // Checked before the old pairs are cleared, so a refused call leaves them as they were. Entry i
  // of one list belongs to entry i of the other.
  if (inputs.Size() != outputs.Size() || inputs.Contains(nullptr) || outputs.Contains(nullptr))
    ZAV_THROW(InvalidInputData);
  _Tracked.clear();
  for (int i = 1; i <= inputs.Size(); ++i) _Tracked.emplace_back(inputs[i], outputs[i]);
}

ZavPersistentBody* Impl::GetInputPersistentBodyForFirstBodyFollower() {
  return _WorkBody ? _WorkBody : GetInputPersistentBody();
}

void Impl::SetSession(const ZavListPtrZavRiloShapeBodySystem& session) {
  systems = OwnedBodySystems(session);
  _Runners.clear();
  for (const ZavRiloShapeBodySystem* system : session) {
    ZavListPtrZavBody bodies;
    if (system) system->AppendBodies(bodies);
    // A null system has added no bodies, so this loop never reaches through it.
    for (ZavBody* body : bodies)
      if (const LinkedRunner runner = LinkedRunner::Of(system->GetLinkedObject(body)))
        _Runners.emplace_back(body, runner);
  }
}

LinkedRunner Impl::FindRunner(const ZavListPtrZavCell& cells) const {
  for (const auto& [body, runner] : _Runners)
    if (!cells.IsEmpty() && body->Contains(cells[1])) return runner;
  return {};
}

// Names and values may belong to features of other bodies.
void Impl::AddInputBodyFromVariationalImpactList(ZavListPtrZavBody& bodies) const {
  const auto add = [&](const auto& requests) {
    for (const auto& request : requests)
      if (request->GetBody() && request->GetBody() != GetInputBody()) bodies.AppendIfAbsent(request->GetBody());
  };
  add(_Publish), add(_Remove), add(_Changes);
}

void Impl::GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas) {
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (const ZavRiloShapeOperator* son = GetSingleOperator(i))
      son->GetLiveImplementation()->GetListOfMovingCellAreaOnInput(areas);
}

// What moves may run into its neighbours until all of them have followed.
void Impl::GetParametersForDynFilteringOfAnomalies(ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  ZavRiloShapeModifyFaceImpl::GetParametersForDynFilteringOfAnomalies(anomalies);
  if (anomalies && GetNbBodiesInSession() >= 2) anomalies->AllowPreviewAnomalies();
}

// Those of the work body, or of an earlier one, are not the input's.
void Impl::GetSelectedCells(ZavListPtrZavCell& cells) const {
  cells.Append(_CellsToTransform);
  cells.Append(_CellsToFix);
  for (const Move& other : _Others) cells.Append(other.cells);
  const auto isOfAnotherBody = [&](const ZavCell* cell) {
    return (_WorkBody && _WorkBody->GetBody()->Contains(cell)) ||
           std::any_of(_Tracked.begin(), _Tracked.end(),
                       [&](const auto& way) { return way.first->GetBody()->Contains(cell); });
  };
  // The whole list is filtered, including what the caller had put in before. Null entries are
  // kept.
  ZavListPtrZavCell own;
  for (ZavCell* cell : cells)
    if (!cell || !isOfAnotherBody(cell)) own.Append(cell);
  cells = own;
}

// --- What moves -------------------------------------------------------------------------------------------------

static bool IsOfAnotherIndustry(const ZavBody* body, int industry) {
  const int before = body && body->GetLiveBody() ? body->GetLiveBody()->GetIndustry() : 0;
  // An industry of 0 counts as unknown on either side and never makes a difference: 1 against 2
  // differs, 0 against 2 does not.
  return industry && before && industry != before;
}

// All bodies that are edited together change their industry together.
void Impl::AddSession(int industry) {
  // Bodies that form a system of their own are left out of the common change. The input body is
  // skipped below, since it is an input already.
  ZavListPtrZavBody alone;
  for (const ZavRiloShapeBodySystem* system : systems.Get())
    if (system && system->GetNbBodies() == 1) system->AppendBodies(alone);
  if (const ZavListPtrZavBody* session = GetBodiesInSession())
    for (ZavBody* body : session->Difference(alone)) {
      if (body == GetInputBody() || !IsOfAnotherIndustry(body, industry)) continue;
      AppendInputBodyInPersistentCellInfra(body);
      AddSelectedCellsFromBody({}, body, true);
    }
}

// No record holds runners.
void Impl::Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) {
  ZavRiloShapeModifyFaceImpl::Serve(request, runBefore);
  _Runners = static_cast<const Impl&>(request)._Runners;
}

// Faces that leave no walls behind have nothing that could end on a body.
void Impl::CheckLimits() const {
  const auto check = [&](const ZavListPtrZavCell& cells, const ZavfynRevolPrismData& way, const void* upTo) {
    ZavListPtrZavFace faces;
    ZavRiloShapeUtilities::GetFaces(cells, faces);
    if (!upTo || faces.IsEmpty() || way.AllowsUpToBody()) return;
    const ZavVariationalError error("only a face that is extruded can go up to a body", ZavListPtrZavCell(faces));
    GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(faces));
    ZAV_THROW(InternalOperator);
  };
  check(_CellsToTransform, filling, GetUpToPersistentBody());
  for (const Move& other : _Others) check(other.cells, other.filling, other.upTo);
}

void Impl::JustBeforeRunPersistentOperator() {
  // Impossible limits are refused before anything else happens. The mode for a change of industry
  // is taken only when no cells are to move; otherwise the calling mode stays as the setters left
  // it.
  CheckLimits();
  const int industry = GetDeclarativeContext() ? GetDeclarativeContext()->GetIndustry() : 0;
  if (_CellsToTransform.IsEmpty() && IsOfAnotherIndustry(GetInputBody(), industry)) {
    _CallingMode = Inputs::ChangeOfDRepIndustry;
    AddSession(industry);
  }
  ZavRiloShapeModifyFaceImpl::JustBeforeRunPersistentOperator();
}

// Forms that are edited as a whole go along, and so do bodies of the session that hold images of what moves.
void Impl::FillSpecificInputDataWithCellManifoldData() {
  ZavListPtrZavFace moved;
  ZavRiloShapeUtilities::GetFaces(_CellsToTransform, moved);
  // The added faces have to be in the list before the mirrors are applied below, or their images
  // on other bodies would be missed.
  _CellsToTransform.Append(
      ZavListPtrZavCell(ZavFurtherFacesOfForms(GetSoftwareConfiguration(), GetInputBodyWithCheck(), moved)));
  if (!HasWumMirror() || !GetBodiesInSession()) return;
  ZavListPtrZavCell cells = _CellsToTransform, images;
  for (const Move& other : _Others) cells.AppendIfAbsent(other.cells);
  for (const ZavMathPlane* mirror : GetWumBaseServices()->GetMirrorPlanes())
    GetMirrorUtil()->MirrorCells(cells, *mirror, images);
  StoreImagesOnOtherBodies(images);
}

// Cells of earlier bodies stand for what has become of them in the one that is edited.
ZavListPtrZavCell Impl::FollowCells(const ZavListPtrZavCell& cells) const {
  // The first pair whose source holds the cell and whose target does not is the one that counts,
  // and the work body comes last. A cell that no pair maps stands for itself, one that was split
  // contributes all its images, and one without images ends the edit with an error.
  auto ways = _Tracked;
  if (_WorkBody) ways.emplace_back(_WorkSource, _WorkBody);
  ZavListPtrZavCell followed;
  for (ZavCell* cell : cells) {
    ZavListPtrZavCell images{cell};
    for (const auto& [from, to] : ways) {
      if (to->GetBody()->Contains(cell) || !from->GetBody()->Contains(cell)) continue;
      images.RemoveAll();
      GetPersistentCellInfra()->GetCellImages(cell, from, to, images);
      break;
    }
    if (images.IsEmpty()) {
      const ZavVariationalError error("a cell has gone in the meantime", {cell});
      GetPersistentCellInfra()->SetLastError(error.Clone(), {cell});
      ZAV_THROW(InternalOperator);
    }
    followed.AppendIfAbsent(images);
  }
  return followed;
}

// What happens to one instance of a pattern, or on one side of a mirror, happens to the others. Operators on one domain
// repeat the moves of faces in patterns themselves.
void Impl::RepeatMoves(std::vector<Move>& moves) {
  // Holds the cells that have a move already, so that an image does not get a second one.
  ZavListPtrZavCell moved;
  for (const Move& move : moves) moved.AppendIfAbsent(move.cells);
  const auto repeat = [&](const ZavRiloShapeHyperNavigator& navigator, bool alsoFaces) {
    // The count is taken before the loop, so a navigator does not repeat its own results, but the
    // next one does see them. One move and two mirrors can give 1, then 2, then 4 moves. Indices
    // are used because push_back may relocate the vector.
    for (size_t i = 0, count = moves.size(); i < count; ++i) {
      ZavListPtrZavCell cells, images;
      for (ZavCell* cell : moves[i].cells)
        if (alsoFaces || !cell->GetAsFace()) cells.Append(cell);
      if (cells.IsEmpty()) continue;
      navigator.ReplicateCells(cells, images);
      images.Remove(moved);
      ZavMathTransformation way;
      if (images.IsEmpty() || !navigator.ReplicateTransformation(moves[i].transformation, cells, way)) continue;
      moves.push_back({images, way, moves[i].filling.MovedBy(navigator.GetTransformation(cells)),
                       navigator.ReplicatePersistentBody(moves[i].upTo, cells)});
      moved.Append(images);
    }
  };
  if (const ZavLiveBody* live = GetInputBody()->GetLiveBody())
    for (auto& each : ZavDRepNavigator(const_cast<ZavLiveBody*>(live)).GetCellManifoldPatternNavigators()) {
      const std::shared_ptr<const ZavCellManifoldPatternNavigator> pattern = std::move(each);
      for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance)
        if (pattern->IsActive(instance)) repeat({pattern, instance}, false);
    }
  if (GetWumBaseServices())
    for (const ZavMathPlane* mirror : GetWumBaseServices()->GetMirrorPlanes()) repeat({GetMirrorUtil(), *mirror}, true);
}

// Values that are given to features and taken back from them in one edit contradict each other.
void Impl::RefuseMixedChanges() {
  const auto hasValue = [](const auto& request) { return request->GetAsManifoldModification() != nullptr; };
  if (std::none_of(_Publish.begin(), _Publish.end(), hasValue) ||
      std::none_of(_Remove.begin(), _Remove.end(), hasValue))
    return;
  ZavHoxInputError error("TopOpIntInvalidInput");
  error.AddParameter("one edit is to publish values of features and to remove others");
  GetPersistentCellInfra()->SetLastError(error.Clone());
  ZAV_THROW(InternalOperator);
}

void Impl::MoveComputation() {
  Context& context = GetCellContext();
  context.DeleteMoves();
  if (_CallingMode == Inputs::ChangeOfDRepIndustry) return;  // the driver describes the body anew
  std::vector<Move> moves;
  ZavListPtrZavCell cells = _CellsToTransform;
  // Cells named by a further move are taken from the main one: with A and B as main cells and B
  // named elsewhere, the main move keeps A. If nothing is left, there is no main move.
  for (const Move& other : _Others) cells.Remove(other.cells);
  if (!cells.IsEmpty()) moves.push_back({cells, _Transformation, filling, GetUpToPersistentBody()});
  moves.insert(moves.end(), _Others.begin(), _Others.end());
  // Translated before the manager sees them, since it is given the work body when there is one.
  for (Move& move : moves) move.cells = FollowCells(move.cells);
  RepeatMoves(moves);

  const ZavTopData data(GetSoftwareConfiguration());
  const auto manager = ZavCreateVariationalManager(GetFactory(), &data);
  if (!manager) ZAV_THROW(InvalidInternalData);
  for (const Move& move : moves) {
    ZavBody* body = _WorkBody              ? _WorkBody->GetBody()
                    : move.cells.IsEmpty() ? nullptr
                                           : GetInputBodyFromInputCell(move.cells[1]);
    // A gap that is filled lets everything around it stay.
    manager->SetFirstGeometriesToMove(move.cells, move.filling.IsOn() ? nullptr : body, move.transformation);
  }
  manager->SetGeometriesToFix(FollowCells(_CellsToFix), _FixOnlyIfPossible);
  // The manager is local and ends with the throw, so its error is cloned for the infrastructure.
  if (manager->Run() != 0) {
    GetPersistentCellInfra()->SetLastError(manager->GetError()->Clone(), manager->GetError()->GetCells());
    ZAV_THROW(InternalOperator);
  }
  for (std::size_t i = 0; i < moves.size(); ++i) {
    // Result i belongs to move i, in the order in which the moves were handed over. The manager
    // decides cells and transformation; filling and limit body are taken from the request
    // unchanged.
    const auto& solved = manager->GetFinalGeometriesToMove()[i];
    context.RecordMove(solved.cells, solved.move, moves[i].filling, moves[i].upTo);
  }
}

// --- One son for each domain ------------------------------------------------------------------------------------

void Impl::CreateSingleOperators() {
  // Contradictory requests are refused before any solving. The moves have to be computed before
  // the sons are made, because CreateSon looks them up in the context.
  RefuseMixedChanges();
  MoveComputation();
  impactDetected = false;
  // A working copy that shrinks as each domain takes the changes it has a feature for. What
  // remains at the end matched no domain and is an error, except without a topological build,
  // where no son was there to take anything.
  Changes left = GetChanges();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    std::unique_ptr<ZavRiloShapeOperator> son = noTopologicalBuild ? nullptr : CreateSon(i, left);
    impactDetected |= son != nullptr;
    // Null is appended too, so that the operator at i keeps belonging to input body i.
    AppendInteface(std::move(son), GetSingleInputPBodyWithoutLiveCheck(i));
  }
  GetCellContext().SetDuplicateMode(!noTopologicalBuild);
  if (noTopologicalBuild || left.empty()) return;
  ZavHoxInputError error("TopOpIntInvalidInput");
  error.AddParameter("a value belongs to no feature of the edited bodies");
  GetPersistentCellInfra()->SetLastError(error.Clone());
  ZAV_THROW(InternalOperator);
}

std::vector<Impl::Move> Impl::FindMovesIn(int i) const {
  const Context& context = GetCellContext();
  ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
  std::vector<Move> moves;
  for (const auto& list : context.GetFaceLists()) {
    ZavListPtrZavFace local;
    GetLocalListOfFacesToModify(part, local, &list.faces);
    if (!local.IsEmpty())
      moves.push_back({ZavListPtrZavCell(local), list.transformation, list.revolPrism, list.upToBody});
  }
  const auto addThin = [&](const Context::CellLists& lists) {
    for (const auto& list : lists) {
      ZavListPtrZavCell local;
      for (ZavCell* cell : list.cells)
        if (part->GetBody()->Contains(cell)) local.Append(cell);
      // Such a list is passed on only when this domain has already collected a move, which is why
      // the faces come first. Alone it would make a son that has nothing to do.
      const bool isMove = !list.transformation.IsIdentity() || list.LeavesWall();  // else it asks for nothing
      if (!local.IsEmpty() && (!moves.empty() || isMove))
        moves.push_back({local, list.transformation, list.revolPrism, list.upToBody});
    }
  };
  addThin(context.GetEdgeLists());
  addThin(context.GetVertexLists());
  return moves;
}

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateMover(ZavPersistentBody* body, const std::vector<Move>& moves,
                                                        bool isFromNonManifold) {
  const ZavTopData data = CreateTopDataForSon();
  // Starts without faces and with a default transformation. The real moves are appended below,
  // split by kind of cell because the lists are typed; corners are given no limit body.
  auto son = ZavCreateRiloShapeSingleTransformFaceOpe(GetFactory(), &data, body, ZavListPtrZavFace(),
                                                      ZavMathTransformation(), &GetLiveInfra());
  if (!son) ZAV_THROW(InvalidInternalData);
  son->SetIsoTopologicalBuildOnly(isoTopologicalBuildOnly);
  if (isFromNonManifold) son->SetFromNonManifoldLump(true);
  son->SetHasToReplicate();
  for (const Move& move : moves) {
    ZavListPtrZavFace faces;
    ZavListPtrZavEdge edges;
    ZavListPtrZavVertex vertices;
    for (ZavCell* cell : move.cells) {
      if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
      if (ZavEdge* edge = cell->GetAsEdge()) edges.Append(edge);
      if (ZavVertex* vertex = cell->GetAsVertex()) vertices.Append(vertex);
    }
    if (!faces.IsEmpty()) son->AppendOtherTransformation(faces, move.transformation, move.filling, move.upTo);
    if (!edges.IsEmpty()) son->AppendOtherTransformation(edges, move.transformation, move.filling, move.upTo);
    if (!vertices.IsEmpty()) son->AppendOtherTransformation(vertices, move.transformation, move.filling);
  }
  return son;
}

// Null where nothing moves and no value changes. Takes the changes that it finds a feature for.
std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(int i, Changes& left) {
  const std::vector<Move> moves = FindMovesIn(i);
  const ZavBody& part = *GetSingleInputPBodyWithoutLiveCheck(i)->GetBody();
  Changes local;
  // The predicate also moves each match into the local list. The first face of a change decides,
  // so the change goes to the first domain that holds this face and later domains no longer see
  // it.
  std::erase_if(left, [&](const auto& change) {
    const ZavListPtrZavFace faces = ChangeThenMove::FacesOf(*change);
    const bool isHere = !faces.IsEmpty() && part.Contains(faces[1]);
    if (isHere) local.push_back(change);
    return isHere;
  });
  // Past this line an empty local list implies at least one move, which makes moves[0] below
  // valid.
  if (moves.empty() && local.empty()) return nullptr;
  ZavPersistentBody* body = GetSingleInputPBodyWithLiveCheck(i);
  // A linked runner is used only where no value changes, and the first cell of the first move
  // finds it. It is told cells and transformations, but neither filling nor limit body.
  if (const LinkedRunner runner = local.empty() ? FindRunner(moves[0].cells) : LinkedRunner()) {
    std::vector<LinkedRunnerImpl::Move> told;
    for (const Move& move : moves) told.push_back({move.cells, move.transformation});
    return std::make_unique<ZavRiloShapeOperator>(
        GetFactory(), CreateTopDataForSon(),
        std::make_unique<LinkedRunnerImpl>(GetFactory(), GetSoftwareConfiguration(), body, GetLiveInfra(), runner,
                                           std::move(told)));
  }
  if (local.empty()) return CreateMover(body, moves, IsFromNonManifoldLump(i));
  // The mover needs the changed body, which does not exist yet, so a callback makes it once
  // ChangeThenMove supplies one. The callbacks hold this object by pointer and must not outlive
  // it.
  ChangeThenMove::Edit edit{
      GetLiveInfra(),
      [this, isFromNonManifold = IsFromNonManifoldLump(i)](ZavPersistentBody* changed, const std::vector<Move>& then) {
        return CreateMover(changed, then, isFromNonManifold);
      },
      [this](ZavRiloShapeOperator& op) { TransfertDataToSonOperator(&op); }};
  return std::make_unique<ZavRiloShapeOperator>(
      GetFactory(), CreateTopDataForSon(),
      std::make_unique<ChangeThenMove>(GetFactory(), GetSoftwareConfiguration(), body, std::move(edit), local, moves));
}

// --- Values and names of features -------------------------------------------------------------------------------

int Impl::AppendChanges(const ZavListPtrZavManifoldModification& changes) {
  // Gives 1 for an empty list and 0 otherwise, even if all entries were null and nothing was
  // stored.
  if (changes.IsEmpty()) return 1;
  for (ZavManifoldModification* change : changes)
    if (change) _Changes.emplace_back(change);
  return 0;
}

// A value that is published is also given. The last one wins.
Impl::Changes Impl::GetChanges() const {
  // This is a copy, so CreateSingleOperators can consume it while the stored requests stay.
  // Published values are put behind the direct changes, which gives them the last word.
  Changes all = _Changes;
  for (const auto& request : _Publish)
    if (ZavManifoldModification* change = request->GetAsManifoldModification()) all.emplace_back(change);
  return all;
}

HRESULT Impl::AppendLabels(const ZavListPtrZavDRepLabelRequest& requests, bool remove) {
  if (requests.IsEmpty()) return E_FAIL;
  for (ZavDRepLabelRequest* request : requests)
    if (request) (remove ? _Remove : _Publish).emplace_back(request);
  return S_OK;
}

// The same of the body that is edited: the input may have been described anew, on the same faces.
static SharedPtr<ZavDRepLabelRequest> OnEditedBody(ZavDRepLabelRequest& request, ZavBody& edited) {
  ZavListPtrZavFace faces;
  if (request.GetManifold()) request.GetManifold()->GetFaces(faces);
  // The request is kept as it is when it names the edited body already, has no faces, or when its
  // first face is not on the edited body or that body is not live. Otherwise a new one is bound to
  // the feature that holds this face there, with the same label and key.
  if (request.GetBody() == &edited || faces.IsEmpty() || !edited.Contains(faces[1]) || !edited.GetLiveBody())
    return SharedPtr<ZavDRepLabelRequest>(&request);
  return SharedPtr<ZavDRepLabelRequest>::Take(
      new ZavDRepLabelRequest(&edited, edited.GetLiveBody()->GetDeclarativeManifold(faces[1]), request.GetDRepLabel(),
                              request.GetParameterKey()));
}

int Impl::ApplyDRepLabelRequest() {
  // In the run of a son nothing is applied, and without a journal the features cannot be traced to
  // the result. Both cases count as success.
  if (IsSonRun() || !GetJournalForLastResult()) return 0;
  for (ZavfynBodyFollower& follower : ZavfynInputs<ZavfynBodyFollower>(GetCellContext().GetBodyFollowers())) {
    ZavHoxJournalList manifolds(GetSoftwareConfiguration());
    GetPersistentCellInfra()->CreateJournalOfCellManifoldsFromJournalOfCells(
        GetJournalForLastResult(), {follower.GetInputPersistentBody()}, follower.GetUnifyResult(), &manifolds);
    // Removals go first, so a label that is both removed and published in one edit ends up
    // published.
    for (const bool remove : {true, false})
      for (const auto& asked : remove ? _Remove : _Publish) {
        // Keeps a newly made request alive while its raw pointer is in use.
        const auto request = OnEditedBody(*asked, *follower.GetInputPersistentBody()->GetBody());
        follower.ApplyDRepLabelRequests(&manifolds, {request.get()}, remove ? 0 : 1);
      }
  }
  return 0;
}

// Callers follow the cells of their own body, also when the work went on from another one.
int Impl::RunPersistentOperator() {
  const int status = ZavRiloShapeModifyFaceImpl::RunPersistentOperator();
  // The checks compare with the finished result, so they wait for a successful run. Either of them
  // may leave by a throw, and then no new journal is set below.
  if (status == 0) RefuseLostFixedCells(), RefuseMissedMoves();
  if (status != 0 || !_WorkBody || !GetResultPersistentBody()) return status;
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  // Relates the result directly to the body from which the work started. Without a work body the
  // journal of the base class stays as it is.
  GetPersistentCellInfra()->FillHoxJournal(GetResultPersistentBody(), cells.get(), {_WorkSource});
  SetJournalForLastResult(cells.release(), false);
  return 0;
}
