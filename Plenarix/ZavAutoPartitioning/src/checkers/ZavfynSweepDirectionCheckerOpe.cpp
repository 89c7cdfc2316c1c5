/*
 * Removes sweep directions that neighbouring volumes cannot share. The run works on copies of the
 * given volumes and keeps a table of those still to be looked at: each one taken out strips
 * clashing directions from its neighbours, and a neighbour that loses some goes back in. Faces
 * over which a neighbour lost its last direction are gathered as inconsistent. CheckDirectionTable
 * spreads removals in a similar way over a table of directions, without touching the volumes. A
 * caller sets the volumes, runs the checker and then takes the copies out.
 */
#include "ZavfynSweepDirectionCheckerOpe.h"

#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "ZavHashTable.h"
#include "ZavHoxReplay.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynUtilDebug.h"

using Body = ZavfynAPSweepableBody;
using Directions = ZavListPtrZavfynAPSweepDirection;

// Upper bound on how many times a volume is taken from the pending table, in the run as in
// CheckDirectionTable.
static constexpr int MostSteps = 10000;

static Directions EndingOn(const ZavFace* face, const Directions& among) {
  Directions ending;
  for (ZavfynAPSweepDirection* direction : among)
    if (direction->GetTargetFaces().Contains(face)) ending.Append(direction);
  return ending;
}

namespace {
struct InconsistentFaces {
  static constexpr short Newest = 1;
  ZavListPtrZavFace faces;
  void Exchange(ZavOperatorRecord& record) { record.Objects(faces); }
  bool IsSameAs(const InconsistentFaces& before, ZavHoxOutput& output, int) const {
    const auto tell = [&](const char* kind, const ZavListPtrZavFace& list) {
      output << "\n" << kind << " Inconsistent Sweep Direction Faces:\n";
      for (const ZavFace* face : list) output << " - FaceTag " << face->GetTag() << "\n";
    };
    // Compared as sets, so another order of the same faces is no difference. With {A, B} before
    // and {B, C} now, A is told as deleted and C as new.
    if (faces.IsSameSet(before.faces)) return true;
    tell("Deleted", before.faces.Difference(faces));
    tell("New", faces.Difference(before.faces));
    return false;
  }
  void Dump(ZavHoxOutput& output) const { Dump(output, "Inconsistent Face List"); }
  void DumpRecorded(ZavHoxOutput& output) const { Dump(output, "_ReferenceInconsistentSweepDirectionFaceList"); }

 private:
  void Dump(ZavHoxOutput& output, const char* title) const {
    output << "\n";
    ZavfynUtilDebug::DumpList(faces, title, output);
    output << "\n";
  }
};
}  // namespace

class ZavfynSweepDirectionCheckerImpl : public ZavfynRecordedAnalysis<InconsistentFaces> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepDirectionChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  InconsistentFaces GetFindings() const override { return {inconsistent}; }

  // Borrowed from the caller and only read; the run changes the copies in volumes.
  ZavListPtrZavfynAPSweepableBody given;
  ZavfynSweepDirectionCheckerOpe::Volumes volumes;
  ZavListPtrZavFace inconsistent;

 private:
  const char* GetTitle() const override { return "|         Sweep Direction Checker           |"; }
  void RemoveInconsistentDirections(const Body& body, const ZavListPtrZavFace& faces);
  void RemoveMisfits(const Body& body, Body& neighbour);
  // Volumes whose directions may still bind a neighbour.
  ZavHashTable<Body> _Pending;
};

int ZavfynSweepDirectionCheckerImpl::RunPersistentOperator() {
  volumes.clear();
  inconsistent.RemoveAll();
  ZavListPtrZavfynAPSweepableBody working;
  // Copied because directions are taken away below. The list working only points to the copies,
  // which volumes owns.
  for (const Body* body : given) working.Append(volumes.emplace_back(std::make_unique<Body>(*body)).get());
  // Has to follow the copying, so that the interfaces are computed among the copies and not the
  // given volumes.
  Body::ComputeInterfaces(working);
  _Pending = working;
  // Each return to the table costs a volume at least one direction, so the work runs out by
  // itself; the step limit bounds it on large input.
  for (int step = 0; !_Pending.IsEmpty() && step < MostSteps; ++step) {
    const Body* body = _Pending[1];
    // Taken out before its neighbours are treated, so that a later change to this volume can put
    // it in again.
    _Pending.Remove(body);
    RemoveInconsistentDirections(*body, body->GetPureRibbonFaces());
    RemoveInconsistentDirections(*body, body->GetPureTargetFaces());
    for (Body* neighbour : body->GetNeighbourSweepableBodies()) RemoveMisfits(*body, *neighbour);
  }
  return 0;
}

// What is left of a neighbour may bind its own neighbours, so it is looked at again.
void ZavfynSweepDirectionCheckerImpl::RemoveInconsistentDirections(const Body& body, const ZavListPtrZavFace& faces) {
  for (ZavFace* face : faces) {
    // Lets the face be reported once here, however many neighbours it leaves without a direction.
    bool isEmptied = false;
    for (Body* neighbour : body.GetNeighbourSweepableBodies(face)) {
      const Directions all = neighbour->GetSweepDirections(), ending = EndingOn(face, all);
      // A neighbour that has no directions to begin with also ends here, so the face is reported
      // only when this very step took the last one.
      if (ending.IsEmpty()) continue;
      neighbour->SetSweepDirections(all.Difference(ending));
      _Pending.Insert(neighbour);
      isEmptied = isEmptied || !neighbour->HasSweepDirection();
    }
    if (isEmptied) inconsistent.Append(face);
  }
}

// Whether neither of two neighbours ends on a face that the other one sweeps along or ends on.
static bool Fit(const ZavfynAPSweepDirection& a, const ZavfynAPSweepDirection& b, const ZavListPtrZavFace& between) {
  // A face in between that is a target of one has to be a start of the other. If a ends on F and b
  // starts on F, the first difference is empty; if F is a wall or a target of b, F remains and the
  // two do not fit.
  return a.GetTargetFaces().Intersection(between).Difference(b.GetStartFaces()).IsEmpty() &&
         b.GetTargetFaces().Intersection(between).Difference(a.GetStartFaces()).IsEmpty();
}

// One by one the faces between two volumes may allow a direction that no single one of the other volume fits to.
void ZavfynSweepDirectionCheckerImpl::RemoveMisfits(const Body& body, Body& neighbour) {
  const Directions own = body.GetSweepDirections(), all = neighbour.GetSweepDirections();
  // A body without directions would fit nothing and so empty each neighbour in turn; it is left
  // out instead.
  if (own.IsEmpty() || all.IsEmpty()) return;
  const ZavListPtrZavFace between = body.GetInterfaceFacesWith(&neighbour);
  Directions kept;
  for (ZavfynAPSweepDirection* direction : all)
    if (std::any_of(own.begin(), own.end(), [&](const auto* other) { return Fit(*direction, *other, between); }))
      kept.Append(direction);
  // A neighbour that lost nothing is not queued, which is what lets the run come to an end.
  if (kept.Size() == all.Size()) return;
  neighbour.SetSweepDirections(kept);
  _Pending.Insert(&neighbour);
  // The shared faces are reported together, since the misfit may come from their combination. Some
  // may be listed already, hence the test for absence.
  if (kept.IsEmpty()) inconsistent.AppendIfAbsent(between);
}

// --- Directions that somebody thinks of keeping -----------------------------------------------------------------

using Table = ZavfynSweepDirectionCheckerOpe::DirectionTable;

// Enters a volume with its own directions on first use, so a caller only has to name the volumes
// it wants to restrict. The result refers to the entry itself, and changes made through it stay in
// the table.
static Directions& DirectionsIn(Table& table, Body* body) {
  if (!table.Contains(body)) table.Insert(body, body->GetSweepDirections());
  return table[body];
}

// Returns true as soon as a neighbour has no direction left; removals made until then stay in the
// table. Neighbours that keep some are queued, as their shorter list may bind others.
static bool WouldEmptyANeighbour(const Body& body, const ZavListPtrZavFace& faces, Table& table,
                                 ZavHashTable<Body>& pending) {
  for (const ZavFace* face : faces)
    for (Body* neighbour : body.GetNeighbourSweepableBodies(face)) {
      Directions& left = DirectionsIn(table, neighbour);
      const Directions ending = EndingOn(face, left);
      if (ending.IsEmpty()) continue;
      left.Remove(ending);
      pending.Insert(neighbour);
      if (left.IsEmpty()) return true;
    }
  return false;
}

// True means that the choice in the table would leave some volume without a direction. The table
// doubles as working space: it gains neighbours and loses directions, so a caller who still needs
// the first choice must keep a copy.
bool ZavfynSweepDirectionCheckerOpe::CheckDirectionTable(Table& table) {
  ZavHashTable<Body> pending;
  // The search starts from the volumes named by the caller; others join once they lose a
  // direction.
  for (const auto& [body, directions] : table) pending.Insert(body);
  for (int step = 0; !pending.IsEmpty() && step < MostSteps; ++step) {
    Body* body = pending[1];
    pending.Remove(body);
    // Only what fewer directions bind in addition.
    const Directions left = DirectionsIn(table, body);
    // The list left is a copy, as the calls below may add entries to the table and shorten its
    // lists.
    ZavFaceHashTable ribbon, target;
    body->GetOtherPureRibbonFaces(left, ribbon);
    body->GetOtherPureTargetFaces(left, target);
    if (WouldEmptyANeighbour(*body, ribbon.GetList(), table, pending) ||
        WouldEmptyANeighbour(*body, target.GetList(), table, pending))
      return true;
  }
  return false;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
struct CheckerInputs {
  static constexpr short Newest = 1;
  std::vector<std::shared_ptr<Body>> volumes;
  void Exchange(ZavOperatorRecord& record) { ExchangeObjects(record, volumes); }
};
}  // namespace

void ZavfynSweepDirectionCheckerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  CheckerInputs inputs;
  for (Body* body : given) inputs.volumes.push_back(Lent(body));
  ZavWriteInputs(stream, inputs);
}

std::unique_ptr<ZavfynSweepDirectionCheckerOpe> ZavLoadfynSweepDirectionChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynSweepDirectionCheckerOpe, CheckerInputs>(
      stream, 1, [&](auto& recorded, CheckerInputs& inputs) {
        ZavListPtrZavfynAPSweepableBody volumes;
        for (const auto& volume : inputs.volumes) volumes.Append(volume.get());
        // The checker gets bare pointers to volumes that inputs owns, so the inputs have to live
        // on after this function for the replay to use them.
        KeepForReplay(stream, inputs);
        return ZavCreatefynSweepDirectionCheckerOpe(recorded.factory, recorded.data, *recorded.GetBody(), volumes);
      });
}
ZAV_REPLAY_LOADER(fynSweepDirectionChecker)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynSweepDirectionCheckerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynSweepDirectionChecker;
}
void Front::SetSweepableBodies(const ZavListPtrZavfynAPSweepableBody& volumes) {
  Implementation().given = volumes;
  // The run dereferences each entry without a test, so nulls must go here.
  Implementation().given.RemoveNulls();
}
void Front::GetInconsistentInterfaceList(ZavListPtrZavFace& faces) const {
  faces.Append(Implementation().inconsistent);
}
Front::Volumes Front::GetOutputSweepableBodyList() {
  // Moves the result out, so a second call without a new run gives an empty list.
  return std::exchange(Implementation().volumes, {});
}
void Front::GetOutputSweepableBodyList(ZavListPtrZavfynAPSweepableBody& bodies,
                                       ZavListPtr<Body::Interface>* interfaces) {
  // Ownership passes to the caller with release, which leaves volume null; the interfaces
  // therefore have to be read first.
  for (std::unique_ptr<Body>& volume : GetOutputSweepableBodyList()) {
    if (interfaces) interfaces->AppendIfAbsent(volume->GetInterfaces());
    bodies.Append(volume.release());
  }
}

std::unique_ptr<Front> ZavCreatefynSweepDirectionCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                            ZavBody& body,
                                                            const ZavListPtrZavfynAPSweepableBody& volumes) {
  auto checker = CreateAnalysis<Front, ZavfynSweepDirectionCheckerImpl>(factory, data, body);
  checker->SetSweepableBodies(volumes);
  return checker;
}
std::unique_ptr<Front> ZavCreatefynSweepDirectionCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                            ZavPersistentBody& body, ZavPersistentCellInfra& infra,
                                                            const ZavListPtrZavfynAPSweepableBody& volumes) {
  auto checker = CreateAnalysis<Front, ZavfynSweepDirectionCheckerImpl>(factory, data, body, infra);
  checker->SetSweepableBodies(volumes);
  return checker;
}
