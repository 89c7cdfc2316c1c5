/*
 * Lets a body be edited part by part and then makes one body of the parts again. Cutting divides
 * the input into pieces, joins those that share a pattern and notes which parts have cells in
 * common; the parts must all have an output before Unify is called. Unify turns parts into
 * outcomes group by group, merges those that the edit made collide, and builds the result from
 * them. Label requests and the report of deletions work on that result, so they belong after
 * Unify. _Parts carries the state from step to step, and _Unchanged is kept for use in later runs.
 */
#include "ZavfynBodyFollower.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

#include "TraceNumbers.h"
#include "ZavDRepBehavior.h"
#include "ZavDRepLabelRequest.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGlueVolumesOpe.h"
#include "ZavHoxOutput.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavMathBox.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetChecker.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTrace.h"

// The smallest thing that can be edited alone: a domain, or one volume of a lump that has several.
struct ZavfynBodyFollower::Piece {
  ZavDomain* domain;
  ZavCell* volume;  // null for a whole domain
  // For a volume this asks for faces, edges and vertices, and not for the volume itself.
  void GetCells(ZavListPtrZavCell& cells) const {
    if (!volume) return domain->GetCells(cells);
    for (const int dimension : {2, 1, 0}) volume->GetCells(dimension, cells);
  }
};

// What a part became, or several that were joined.
struct ZavfynBodyFollower::Outcome {
  ZavPersistentBody* body;
  ZavPersistentBody* before;  // the same when nothing changed it; null for joined parts
  // Compares pointers, so joined parts, whose former body is null, always count as changed.
  bool IsChanged() const { return body != before; }
};

namespace {

// Numbers 0 to n-1, joined step by step into sets.
class JoinedSets {
 public:
  explicit JoinedSets(int size) : _Of(size) { std::iota(_Of.begin(), _Of.end(), 0); }
  // Follows the links down to a number that points to itself. Links only lead to smaller numbers,
  // so the walk ends.
  int Find(int i) const {
    while (_Of[i] != i) i = _Of[i];
    return i;
  }
  // The larger of the two set numbers is linked to the smaller. After Join(1, 3) and Join(3, 0), 3
  // points to 1 and 1 to 0, so Find(3) gives 0. Joining two numbers of the same set changes
  // nothing.
  void Join(int i, int j) {
    const int one = Find(i), other = Find(j);
    _Of[std::max(one, other)] = std::min(one, other);
  }

 private:
  std::vector<int> _Of;  // each set is known by its smallest number
};

}  // namespace

// Only takes note of the body and hands the context's list of followers to the base; cutting waits
// for a call of its own.
ZavfynBodyFollower::ZavfynBodyFollower(ZavPersistentBody* input, ZavfynModifyFaceContext* context)
    : ZavfynModifyFaceAlgoElt(context, context->GetBodyFollowers()), _Input(input) {}

// --- Cutting ----------------------------------------------------------------------------------------------------

void ZavfynBodyFollower::CutPersistBodyToOneDomainBodyList_V2(bool split, bool lumpsStayWhole) {
  // A repeated request returns at once, which keeps the parts and what was stored in them. Only
  // split is compared: another value of lumpsStayWhole alone does not cut again.
  if (_Cut == split) return;
  const auto tell = [](const std::string& what) {
    FYNTraceLevelN(TraceNumbers::VectorialOperator, 4, "CutPersistBodyToOneDomainBodyList_V2 : " + what);
  };
  tell("Beginning");
  if (!_Input->GetBody()) ZAV_THROW(InvalidInternalData);
  _Parts.clear();
  const std::vector<Piece> pieces = split ? FindPieces(lumpsStayWhole) : std::vector<Piece>();
  // Without a split, or with a single piece, the input itself is the one part and no new body is
  // created.
  if (pieces.size() < 2) {
    _Parts.push_back({_Input, _Input, {}});
    _Cut = split;
    return tell("End");
  }

  // What a pattern holds together is edited together.
  JoinedSets patterns(static_cast<int>(pieces.size()));
  ZavLiveBody* live = _Input->GetBody()->GetLiveBody();
  if (live && ZavDRepNavigator(live).LiveBodyHasPatterns()) {
    // A cell between two volumes belongs to both pieces; emplace keeps the first, so such a face
    // counts for the piece with the lower number.
    std::unordered_map<const ZavCell*, int> pieceOf;
    for (size_t i = 0; i < pieces.size(); ++i) {
      ZavListPtrZavCell cells;
      pieces[i].GetCells(cells);
      for (const ZavCell* cell : cells) pieceOf.emplace(cell, static_cast<int>(i));
    }
    for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
      // Each face's piece is joined to that of the first face, which links them all. A pattern on
      // pieces 0, 2 and 3 makes one set of these, and piece 1 stays alone, giving two parts. The
      // lookup with at() throws if a face belongs to no piece.
      ZavListPtrZavFace faces;
      pattern->GetNetworkGroup()->GetFaces(faces);
      for (const ZavFace* face : faces) patterns.Join(pieceOf.at(faces[1]), pieceOf.at(face));
    }
  }
  // A set is known by its smallest number, so a part is made when that number comes up and its
  // other members can only follow. Parts thus keep the order of their first pieces.
  for (int i = 0; i < static_cast<int>(pieces.size()); ++i) {
    if (patterns.Find(i) != i) continue;
    std::vector<const Piece*> together;
    for (int j = i; j < static_cast<int>(pieces.size()); ++j)
      if (patterns.Find(j) == i) together.push_back(&pieces[j]);
    CreatePart(together);
  }
  // Needs the complete list of parts, as it compares their cells. _Cut is set only after it, so an
  // exception on the way does not pass for a finished cut.
  FindTouchingParts();
  _Cut = split;
  tell("End");
}

// A lump with three volumes beside a skin gives four pieces, three volumes and one whole domain.
// With lumpsStayWhole the same body gives two.
std::vector<ZavfynBodyFollower::Piece> ZavfynBodyFollower::FindPieces(bool lumpsStayWhole) {
  const ZavBody& body = *_Input->GetBody();
  std::vector<Piece> pieces;
  for (int i = 1; i <= body.GetNbDomains(); ++i) {
    ZavDomain* domain = body.GetDomain(i);
    if (lumpsStayWhole || !domain->IsLump() || domain->GetNbCells() < 2) {
      pieces.push_back({domain, nullptr});
      continue;
    }
    for (int j = 1; j <= domain->GetNbCells(); ++j) pieces.push_back({domain, domain->GetCell(j)});
    // The call covers the whole body, so it is made for the first divided lump only. FindChangeOn
    // hands these faces to CommonWalls.
    if (_InternalFaces.IsEmpty()) ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(&body, _InternalFaces);
  }
  return pieces;
}

// Builds the part from the input's own volumes and domains, not from copies. FindTouchingParts
// depends on this, since it recognizes shared cells by their addresses.
void ZavfynBodyFollower::CreatePart(const std::vector<const Piece*>& pieces) {
  ZavBody* body = _Input->GetBody()->GetFactory()->CreateBody();
  Part part{_Input, nullptr, {}};
  for (const Piece* piece : pieces) {
    // Several volumes of one lump name the same domain, which is listed once. PutBackInLumps later
    // uses it to find the lump a part came from.
    part.domains.AppendIfAbsent(piece->domain);
    if (piece->volume)
      body->CreateDomain(3)->AddCell(piece->volume);
    else
      body->AddDomain(piece->domain);
  }
  body->Completed();
  part.input = _Input->GetInfra()->CreatePersistentBodyFromJournal(body, {_Input}, nullptr);
  _Parts.push_back(std::move(part));
}

// Gives parts that share cells a common group number, the smallest index among them plus one; the
// one is added so that part 0 does not get 0, which means touching nobody. If only parts 0 and 2
// of four share a face, both get 1 and the others keep 0.
void ZavfynBodyFollower::FindTouchingParts() {
  JoinedSets touching(static_cast<int>(_Parts.size()));
  std::unordered_map<const ZavCell*, int> partOf;
  for (int i = 0; i < static_cast<int>(_Parts.size()); ++i) {
    ZavListPtrZavCell cells;
    _Parts[i].input->GetBody()->GetAllCells(-1, cells);
    for (const ZavCell* cell : cells) {
      // The map keeps the first owner of a cell. When three parts share an edge, the second and
      // third are each joined to the first, which links all three.
      const auto [known, isNew] = partOf.emplace(cell, i);
      if (isNew) continue;
      touching.Join(known->second, i);
      // The 1 is only a mark for now; the real number is known once all the joins are done, in the
      // loop below.
      _Parts[known->second].touchGroup = _Parts[i].touchGroup = 1;
    }
  }
  for (int i = 0; i < static_cast<int>(_Parts.size()); ++i)
    if (_Parts[i].touchGroup) _Parts[i].touchGroup = touching.Find(i) + 1;
}

// The change is picked by position, so volumes must list the inputs in the order of _Parts. A body
// that is not the input of any part gets an empty change.
CommonWalls::Change ZavfynBodyFollower::FindChangeOn(const ZavPersistentBody* part, const ZavListPtrZavFace& faces,
                                                     const ZavListPtrZavFace& all, bool areSidesWhole) const {
  std::vector<const ZavBody*> volumes;
  for (const Part& each : _Parts) volumes.push_back(each.input->GetBody());
  const auto at = std::ranges::find(_Parts, part, &Part::input);
  if (at == _Parts.end()) return {};
  return CommonWalls(std::move(volumes), _InternalFaces, areSidesWhole).Follow(faces, all)[at - _Parts.begin()];
}

// --- Putting together -------------------------------------------------------------------------------------------

int ZavfynBodyFollower::Unify(const Bodies& toRemove) {
  // Cleared first, so that a failed run does not leave the result of an earlier one; _LeftOut is
  // kept for ReportLeftOut.
  _UnifyResult = nullptr;
  _LeftOut = toRemove;
  // A body that lacks a part is worse than none.
  if (std::any_of(_Parts.begin(), _Parts.end(), [](const Part& part) { return !part.output; })) return 1;
  // An unchanged part that is to be removed does not count as staying, as otherwise the shortcut
  // below would keep it in the body.
  const auto staysAsItIs = [&](const Part& part) { return !part.IsChanged() && !toRemove.Contains(part.output); };
  if (std::all_of(_Parts.begin(), _Parts.end(), staysAsItIs)) {
    if (GetModifyFaceContext()->GetDuplicateMode()) _UnifyResult = CopyInput();
    return 0;
  }
  _UnifyResult = _Parts.size() == 1 ? _Parts[0].output : Merge(toRemove);
  if (_UnifyResult) TellOfResult();
  return _UnifyResult ? 0 : 1;
}

// Serves tracing only: without an output the journal is not even built.
void ZavfynBodyFollower::TellOfResult() const {
  ZavHoxOutput* const trace = GetFYNTraceOuput();
  if (!trace) return;
  ZavHoxJournalList journal(GetModifyFaceContext()->GetSoftwareConfiguration());
  _Input->GetInfra()->FillHoxJournal(_UnifyResult, &journal, {_Input});
  if (_Parts.size() > 1) *trace << "Unify Body\nUnify Journal\n";
  *trace << "Global Unify Journal\n";
  journal.Dump(*trace);
}

// Call it after Unify, as it needs the result and the list of removed parts. A wall between a
// removed volume and one that stays is still found in the result, so it is not reported as
// deleted.
void ZavfynBodyFollower::ReportLeftOut(ZavHoxJournalList& journal) const {
  if (!_UnifyResult) return;
  ZavListPtrZavCell gone;
  for (const Part& part : _Parts) {
    if (part.IsChanged() || !_LeftOut.Contains(part.output)) continue;
    ZavListPtrZavCell cells;
    part.input->GetBody()->GetAllCells(-1, cells);
    gone.AppendIfAbsent(cells);
  }
  for (ZavCell* cell : gone)
    if (!_UnifyResult->Contains(cell)) journal.ReportDeletion(cell);
}

// Callers get a body of their own also when nothing changed.
ZavPersistentBody* ZavfynBodyFollower::CopyInput() const {
  // The new body is made of the input's own domains, so it is a body apart for the caller without
  // a copy of the geometry here.
  ZavListPtrZavDomain domains;
  ZavfynBodyUtil::GetAllDomains(_Input->GetBody(), domains);
  ZavPersistentBody* copy = _Input->GetInfra()->CreateNewPersistentBodyWithDomainList(domains, {_Input});
  return GetModifyFaceContext()->Describe(copy, {_Input}) ? copy : nullptr;
}

// Takes each group of touching parts once, turns it into outcomes, and joins colliding outcomes
// only for the two direct editing applications. With all the parts removed there are no outcomes,
// the result is null and Unify reports failure.
ZavPersistentBody* ZavfynBodyFollower::Merge(const Bodies& toRemove) {
  std::vector<Outcome> outcomes;
  for (size_t i = 0; i < _Parts.size(); ++i) {
    const int group = _Parts[i].touchGroup;
    // A group's number is the index of its first part plus one. In group 1, the part at index 0
    // passes because 1 equals 0 + 1, while the one at index 2 is skipped because 1 is not 3.
    if (group && group != static_cast<int>(i) + 1) continue;  // came with the first one of its group
    std::vector<const Part*> touching;
    for (size_t j = i; j < (group ? _Parts.size() : i + 1); ++j)
      if (_Parts[j].touchGroup == group && !toRemove.Contains(_Parts[j].output)) touching.push_back(&_Parts[j]);
    AppendOutcomes(touching, outcomes);
  }
  const int application = GetModifyFaceContext()->GetDeclarativeApplication();
  if (application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::DirectEditingOfImports)
    JoinColliding(outcomes);
  return outcomes.empty() ? nullptr : PutTogether(outcomes);
}

// Cells that belong to several parts.
std::unordered_set<const ZavCell*> ZavfynBodyFollower::FindSharedCells(const std::vector<const Part*>& parts) {
  // Reads the inputs of the parts, so it tells what was shared before the edit. A cell that is
  // already known when it comes up again counts as shared.
  std::unordered_set<const ZavCell*> known, shared;
  for (const Part* part : parts) {
    ZavListPtrZavCell cells;
    part->input->GetBody()->GetAllCells(-1, cells);
    for (const ZavCell* cell : cells)
      if (!known.insert(cell).second) shared.insert(cell);
  }
  return shared;
}

// Whether volumes still hold all that they shared, and none of them came any nearer to another one.
bool ZavfynBodyFollower::HaveStayedApart(const std::vector<const Part*>& touching) const {
  // A false answer costs only the shortcut: AppendOutcomes then glues the volumes instead of
  // putting them back in their lumps.
  const std::unordered_set<const ZavCell*> shared = FindSharedCells(touching);
  const double resolution = _Input->GetBody()->GetFactory()->GetResolution();
  for (const Part* part : touching) {
    // PutBackInLumps uses only the first domain of a part and only its volumes, so parts of
    // several domains, skins and wires must not pass.
    if (part->domains.Size() != 1 || !part->output->GetBody()->IsVolumic()) return false;
    if (!part->IsChanged()) continue;
    ZavListPtrZavCell cells;
    part->input->GetBody()->GetAllCells(-1, cells);
    for (const ZavCell* cell : cells)
      if (shared.contains(cell) && !part->output->Contains(cell)) return false;
    ZavListPtrZavFace faces;
    part->output->GetBody()->GetAllFaces(faces);
    for (const Part* other : touching) {
      ZavMathBox inside = other->output->GetBody()->GetBoundingBox();
      // Shrinking the box keeps mere contact from counting. With a resolution of 0.001, a box from
      // 0 to 10 becomes 0.001 to 9.999, and a face that starts at 10 does not meet it. Only faces
      // that the input did not have are compared with it.
      inside.Inflate(-resolution);
      for (const ZavFace* face : faces)
        if (other != part && !part->input->Contains(face) && face->GetBoundingBox().IsIntersecting(inside))
          return false;
    }
  }
  return true;
}

// A face that bounds two rooms can be a side of one recorded wall only. Walls that an edit broke stay, to be refused.
static void ForgetCommonSides(const ZavPersistentBody& together, const ZavListPtrZavPersistentBody& outputs) {
  // A part without a live body counts as whole. One output that has broken walls by itself is
  // enough to keep all the broken ones in the joined body.
  const auto isWhole = [](const ZavPersistentBody* part) {
    ZavLiveBody* live = part->GetBody()->GetLiveBody();
    return !live || ZavRiloOffsetChecker(*live).Run() == 0;
  };
  ZavLiveBody* live = together.GetBody()->GetLiveBody();
  if (live && std::ranges::all_of(outputs, isWhole)) ZavRiloOffsetChecker(*live).ForgetBroken();
}

// In the lumps that they were cut out of.
ZavPersistentBody* ZavfynBodyFollower::PutBackInLumps(const std::vector<const Part*>& touching) const {
  ZavBody* body = _Input->GetBody()->GetFactory()->CreateBody();
  std::unordered_map<const ZavDomain*, ZavDomain*> lumps;
  Bodies outputs;
  for (const Part* part : touching) {
    // The reference points into the map, so creating a lump also stores it. Two parts from one
    // former lump and one from another give two lumps.
    ZavDomain*& lump = lumps[part->domains[1]];
    if (!lump) lump = body->CreateDomain(3);
    ZavListPtrZavCell volumes;
    // An edit may have left a part with several volumes; all of them go into the same lump.
    part->output->GetBody()->GetAllCells(3, volumes);
    for (ZavCell* volume : volumes) lump->AddCell(volume);
    outputs.Append(part->output);
  }
  body->Completed();
  ZavPersistentBody* together = _Input->GetInfra()->CreatePersistentBodyFromJournal(body, outputs, nullptr);
  // Throws instead of returning null, because AppendOutcomes stores the body without a test.
  if (!GetModifyFaceContext()->Describe(together, outputs)) ZAV_THROW(InvalidInternalData);
  ForgetCommonSides(*together, outputs);
  return together;
}

// Sorts a group into cases, cheapest first: a single part, nothing changed, volumes that stayed
// apart, and last the rest, where volumes are glued. The state before goes along wherever it is
// known, since JoinColliding needs it to tell new collisions from old ones.
void ZavfynBodyFollower::AppendOutcomes(const std::vector<const Part*>& touching,
                                        std::vector<Outcome>& outcomes) const {
  if (touching.empty()) return;
  if (touching.size() == 1) return outcomes.push_back({touching[0]->output, touching[0]->input});
  // Parts cut from one lump share its domain, so each domain is taken once and the lumps come back
  // undivided.
  const auto asBefore = [&] {
    ZavListPtrZavDomain domains;
    for (const Part* part : touching) domains.AppendIfAbsent(part->domains);
    return _Input->GetInfra()->CreateNewPersistentBodyWithDomainList(domains, {_Input});
  };
  if (std::none_of(touching.begin(), touching.end(), [](const Part* part) { return part->IsChanged(); })) {
    // One pointer serves as both body and former body, which is what makes the outcome unchanged
    // for PutTogether.
    ZavPersistentBody* same = asBefore();
    return outcomes.push_back({same, same});
  }
  if (HaveStayedApart(touching)) return outcomes.push_back({PutBackInLumps(touching), asBefore()});
  // Volumes go on sharing what lies between them. Skins and wires only stay where they are.
  std::vector<const Part*> volumes;
  for (const Part* part : touching) {
    if (part->output->GetBody()->IsVolumic())
      volumes.push_back(part);
    else
      outcomes.push_back({part->output, part->input});
  }
  // With null as the former body the outcome counts as changed, and all its faces are taken as new
  // when collisions are sought. A single volume needs no gluing.
  if (!volumes.empty()) outcomes.push_back({volumes.size() == 1 ? volumes[0]->output : Glue(volumes), nullptr});
}

// Joins volumes that shared cells before the edit. The changed ones are kept apart from the
// others, and the operator is told what became of shared edges that a changed volume lost.
// RunOnOutputs throws on failure, so together can be used without a test.
ZavPersistentBody* ZavfynBodyFollower::Glue(const std::vector<const Part*>& volumes) const {
  const std::unordered_set<const ZavCell*> shared = FindSharedCells(volumes);
  const auto hasGone = [&](const ZavCell* cell) {  // from one of those that shared it
    return std::ranges::any_of(volumes, [&](const Part* part) {
      return part->IsChanged() && part->input->Contains(cell) && !part->output->Contains(cell);
    });
  };
  ZavListPtrZavBody changed, others;
  ZavListPtrZavCell formerBorders;
  Bodies outputs;
  for (const Part* part : volumes) {
    (part->IsChanged() ? changed : others).Append(part->output->GetBody());
    outputs.Append(part->output);
    // If two volumes shared an edge and only one of them lost it, the images are gathered from the
    // outputs of both, since hasGone asks all the volumes and not just this one.
    ZavListPtrZavCell edges;
    part->input->GetBody()->GetAllCells(1, edges);
    for (ZavCell* edge : edges)
      if (shared.contains(edge) && hasGone(edge))
        _Input->GetInfra()->GetCellImages(edge, part->input, part->output, formerBorders);
  }
  ZavfynModifyFaceContext& context = *GetModifyFaceContext();
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateGlueVolumesOpe(context.GetFactory(), &data, changed, others);
  op->SetFormerBorders(formerBorders);
  ZavPersistentBody* together = RunOnOutputs(*op, outputs);
  ForgetCommonSides(*together, outputs);
  return together;
}

// Only what the edit brought together: parts that ran into each other before are meant to.
void ZavfynBodyFollower::JoinColliding(std::vector<Outcome>& outcomes) const {
  // Where a part is, and where it was not before.
  struct Reach {
    explicit Reach(const Outcome& outcome) : all(outcome.body->GetBody()->GetBoundingBox()) {
      // An outcome that did not change keeps an empty fresh box, so two of these never meet and
      // are not compared any further.
      if (!outcome.IsChanged()) return;
      ZavListPtrZavFace faces;
      outcome.body->GetBody()->GetAllFaces(faces);
      for (const ZavFace* face : faces)
        if (!outcome.before || !outcome.before->Contains(face)) fresh.AddInside(face->GetBoundingBox());
    }
    // One side must have come somewhere new. A moved part that runs into a resting one is found
    // through its own fresh box, whichever of the two is asked.
    bool Meets(const Reach& other) const {
      return (!fresh.IsEmpty() && fresh.IsIntersecting(other.all)) ||
             (!other.fresh.IsEmpty() && other.fresh.IsIntersecting(all));
    }
    ZavMathBox all, fresh;
  };
  // Runs parallel to outcomes: whatever is replaced or erased in one has to be replaced or erased
  // at the same index in the other.
  std::vector<Reach> reaches(outcomes.begin(), outcomes.end());
  for (size_t i = 0; i < outcomes.size(); ++i)
    for (size_t j = i + 1; j < outcomes.size();) {
      const Outcome &one = outcomes[i], &other = outcomes[j];
      // The boxes are tested first, so that the volumes are intersected only for pairs that may
      // collide. A joined outcome has no former body and therefore no earlier overlap to excuse
      // it.
      const bool collide = reaches[i].Meets(reaches[j]) && Overlap(one.body, other.body) &&
                           !(one.before && other.before && Overlap(one.before, other.before));
      if (!collide) {
        ++j;
        continue;
      }
      // The names one and other refer into the vector, so Join has to finish before this
      // assignment and the erasing below change it.
      outcomes[i] = {Join(one.body, other.body), nullptr};
      reaches[i] = Reach(outcomes[i]);
      outcomes.erase(outcomes.begin() + j);
      reaches.erase(reaches.begin() + j);
      j = i + 1;  // what it became may reach further
    }
}

// Whether they have some volume in common; touching does not count.
bool ZavfynBodyFollower::Overlap(const ZavPersistentBody* a, const ZavPersistentBody* b) const {
  ZavBody *one = a->GetBody(), *other = b->GetBody();
  // Skins and wires enclose no volume, so they are never joined here, even where they pass through
  // a solid.
  if (!one->IsVolumic() || !other->IsVolumic()) return false;
  ZavBody* common = nullptr;
  ZavHoxJournalList journal;
  // When a common body is found, its kind decides: two boxes that meet in a face have no volume in
  // common. Without one, any status other than 0 counts as an overlap. The common body is removed
  // once it has been judged.
  const int clash = ZavfynBodyClashUtil::ComputeClash(one, other, GetModifyFaceContext(), &common, &journal);
  const bool overlap = common ? common->IsVolumic() : clash != 0;  // what cannot be compared is not left to chance
  GetModifyFaceContext()->Remove(common);
  return overlap;
}

// The merging operator is a temporary and lives until the end of the full expression, hence
// through the whole run of RunOnOutputs.
ZavPersistentBody* ZavfynBodyFollower::Join(ZavPersistentBody* a, ZavPersistentBody* b) const {
  ZavfynModifyFaceContext& context = *GetModifyFaceContext();
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  return RunOnOutputs(*ZavCreateJexMultiBodyMergerOpe(context.GetFactory(), &data, {a->GetBody(), b->GetBody()}),
                      {a, b});
}

// One body of several, with what is known of them.
ZavPersistentBody* ZavfynBodyFollower::RunOnOutputs(ZavTopOperator& op, const Bodies& bodies) const {
  // A missing result, or one that cannot be described from its sources, throws, so callers get a
  // usable body or none at all. The warning is given when any of the source bodies has patterns,
  // whether or not these were touched.
  ZavfynModifyFaceContext& context = *GetModifyFaceContext();
  ZavPersistentBody* result = _Input->GetInfra()->RunTopOperatorRethrowingError(&op, bodies, &context);
  if (!result || !context.Describe(result, bodies)) ZAV_THROW(InvalidInternalData);
  for (const ZavPersistentBody* each : bodies)
    if (each->GetBody()->GetLiveBody() && ZavDRepNavigator(each->GetBody()->GetLiveBody()).LiveBodyHasPatterns())
      _Input->GetInfra()->SetLastWarning("TopOpInWarningNoPatternCollisionLiveOpe_WNG_8404");
  return result;
}

ZavPersistentBody* ZavfynBodyFollower::PutTogether(const std::vector<Outcome>& outcomes) {
  // A single changed outcome is already the body wanted. A single unchanged one, left when other
  // parts were removed, goes on so that a new body is made of it.
  if (outcomes.size() == 1 && outcomes[0].IsChanged()) return outcomes[0].body;
  ZavPersistentCellInfra& infra = *_Input->GetInfra();
  ZavfynModifyFaceContext& context = *GetModifyFaceContext();
  Bodies origins, unchanged;
  ZavListPtrZavDomain domains, unchangedDomains;
  for (const Outcome& outcome : outcomes) {
    ZavfynBodyUtil::GetAllDomains(outcome.body->GetBody(), domains);
    if (!outcome.IsChanged()) ZavfynBodyUtil::GetAllDomains(outcome.body->GetBody(), unchangedDomains);
    (outcome.IsChanged() ? origins : unchanged).Append(outcome.body);
  }
  if (!unchanged.IsEmpty()) {
    // Made anew only when the set of unchanged bodies differs from the last run; otherwise the
    // same persistent body is used again as an origin.
    if (!_Unchanged || !(unchanged == _UnchangedParts)) {
      _Unchanged = infra.CreateNewPersistentBodyWithDomainList(unchangedDomains, {_Input});
      _UnchangedParts = unchanged;
      if (!context.Describe(_Unchanged, {_Input})) return nullptr;
    }
    // One body stands for all that did not change. With five separate parts of which one changed,
    // origins holds two bodies while domains still covers all five.
    origins.Append(_Unchanged);
  }
  ZavPersistentBody* result = infra.CreateNewPersistentBodyWithDomainList(domains, origins);
  return context.Describe(result, origins) ? result : nullptr;
}

// --- Names ------------------------------------------------------------------------------------------------------

// The result is never the followed body itself, which keeps its names.
bool ZavfynBodyFollower::ApplyDRepLabelRequests(const ZavHoxJournalList* journal,
                                                const ZavListPtrZavDRepLabelRequest& requests, int mode) {
  // True means failure here, also when there is no result to work on. Requests are applied one by
  // one, so those before a failing one have already taken effect.
  ZavLiveBody* result = _UnifyResult && _UnifyResult->GetBody() ? _UnifyResult->GetBody()->GetLiveBody() : nullptr;
  const ZavBody* input = _Input->GetBody();
  if (!result || !input) return true;
  const ZavJexDRepLabelUtilities labels(GetModifyFaceContext()->GetSoftwareConfiguration());
  for (const ZavDRepLabelRequest* request : requests) {
    // Requests meant for another body are passed over without an error, and so are features that
    // have no image left in the result.
    if (!request || request->GetBody() != input || !input->GetLiveBody()) continue;
    if (!request->GetManifold()) ZAV_THROW(InternalOperator);
    ZavListPtrZavDeclarativeManifold images;
    ZavRiloShapeUtilities::FollowDeclarativeManifolds({request->GetManifold()}, result, journal, images);
    if (images.IsEmpty()) continue;
    // A feature that was split passes its name to the first piece, as in all other edits.
    std::vector<int> keys;
    // No key means the name of the feature itself; a key means one of its values.
    if (request->GetParameterKey()) keys = {*request->GetParameterKey()};
    // A mode above 0 adds the label, any other one takes it away.
    if (mode > 0)
      labels.PushLabelRequest(result, request->GetDRepLabel(), {images[1]}, keys);
    else if (keys.empty())  // the feature's own name; its values keep theirs
      std::erase_if(result->GetLabels(),
                    [&](const auto& label) { return label.manifold == images[1] && label.parameterKeys.empty(); });
    else if (labels.RemoveLabelRequest(result, {images[1]}, keys) != S_OK)
      return true;
  }
  return false;
}

// --- Upkeep -----------------------------------------------------------------------------------------------------

void ZavfynBodyFollower::GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const {
  // _Unchanged is listed too, because PutTogether may use it again in a later run. The operators
  // of the parts add what they need themselves.
  for (ZavPersistentBody* body : {_Input, _UnifyResult, _Unchanged})
    if (body) bodies.AppendIfAbsent(body);
  for (const Part& part : _Parts) {
    bodies.AppendIfAbsent(part.input);
    if (part.output) bodies.AppendIfAbsent(part.output);
    const ZavPersistentExtTopOperator* son = part.op ? part.op->GetPersistentOperatorImpl() : nullptr;
    if (son) son->GetPersistentBodiesNecessaryForNextRun(bodies);
  }
}

// The names in the printed text are fixed strings, partly different from the members they are
// taken from. A missing result is shown with the tag 0.
void ZavfynBodyFollower::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  ZavfynModifyFaceAlgoElt::DumpObj(output, level, mode);
  const auto count = [&](auto counts) { return static_cast<int>(std::count_if(_Parts.begin(), _Parts.end(), counts)); };
  output << "Size of _SingleInputPBodies = " << static_cast<int>(_Parts.size()) << "\n"
         << "Size of _SingleOutputPBodies = " << count([](const Part& part) { return part.output != nullptr; }) << "\n"
         << "Size of _SingleOperators = " << count([](const Part& part) { return part.op != nullptr; }) << "\n"
         << "Size of _InternalPersistentFaces = " << _InternalFaces.Size() << "\n  --- Unify Result --- \n"
         << "_UnifyResultPersistentBody body tag = "
         << (_UnifyResult && _UnifyResult->GetBody() ? _UnifyResult->GetBody()->GetTag() : 0ul) << "\n";
}
