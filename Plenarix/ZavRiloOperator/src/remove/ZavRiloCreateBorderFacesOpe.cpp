/*
 * Builds a thin wall on a region of a body's faces and registers a follower for the faces that are
 * new in that wall. The region is grown from the given faces, extracted as a body of its own and
 * thickened to one side, which a separate body may determine. The front class passes its settings
 * on to an Implementation, which is created either from persistent faces or from plain faces that
 * it first maps to persistent ones. Settings made after creation must be in place before the run.
 * Records store plain faces, so loading goes through the second way of creation.
 */
#include "ZavRiloCreateBorderFacesOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "TopologicalBasic.h"
#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavGeometricTools.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloBorderFacesFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveRedoOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThickSurface.h"
#include "ZavfynInputs.h"
#include "ZavfynTrace.h"

namespace {

using Faces = ZavListPtrZavPersistentFace;

constexpr double Thickness = 0.1;

class Implementation : public ZavRiloRemoveRedoOperator {
 public:
  Implementation(const ZavTopData& data, ZavPersistentBody* body, const Faces& faces, const Faces& otherFaces,
                 ZavRiloInfra& infra, int numOperatorId)
      : ZavRiloRemoveRedoOperator(data, body, infra),
        numOperatorIdForFollower(numOperatorId),
        _Faces(faces),
        _OtherFaces(otherFaces) {}
  Implementation(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body, const ZavListPtrZavFace& faces,
                 const ZavListPtrZavFace& otherFaces)
      : ZavRiloRemoveRedoOperator(factory, body, data.GetSoftwareConfiguration()) {
    // The mapping needs the infrastructure and the input body that the base constructor sets up,
    // so it can't move ahead of the base initialiser.
    ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
    infra.GetListOfPersistentFacesInContainer(faces, GetInputPersistentBodyWithCheck(), _Faces);
    infra.GetListOfPersistentFacesInContainer(otherFaces, GetInputPersistentBodyWithCheck(), _OtherFaces);
  }

  // The form in which the inputs are recorded: persistent faces are turned into plain ones before
  // they are written.
  struct Inputs {
    static constexpr short Newest = 2;
    ZavListPtrZavFace faces, otherFaces;
    ZavBody* bodyForThickDirection = nullptr;
    int numOperatorId = 0;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloCreateBorderFaces; }
  int RunPersistentOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  ZavBody* bodyForThickDirection = nullptr;
  int numOperatorIdForFollower = 0;

 private:
  // The lists hold persistent faces, while the geometric helpers want plain ones, so each use
  // translates them for the body at hand.
  ZavListPtrZavFace On(ZavPersistentBody* body, const Faces& faces) const {
    ZavListPtrZavFace now;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(faces, body, now);
    return now;
  }
  ZavListPtrZavFace GetRegion() const;
  bool IsOnPositiveSide() const;
  ZavPersistentBody* Thicken(ZavPersistentBody* region) const;

  Faces _Faces, _OtherFaces;
};

// The faces with their neighbours, and those of the other faces that follow, with theirs.
ZavListPtrZavFace Implementation::GetRegion() const {
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  ZavListPtrZavFace region = On(input, _Faces), around, further;
  const ZavListPtrZavFace others = On(input, _OtherFaces);
  // First ring: the direct neighbours join without any condition.
  ZavRiloShapeUtilities::GetConnectedFaces(region, input->GetBody(), around);
  region.AppendIfAbsent(around);
  // The list is reused for a second ring, this time around the grown region.
  around.RemoveAll();
  ZavRiloShapeUtilities::GetConnectedFaces(region, input->GetBody(), around);
  for (ZavFace* face : around)
    if (std::any_of(others.begin(), others.end(), [&](const ZavFace* other) {
          // A ring face also counts when it merely lies on the same surface as one of the other
          // faces, so another piece of that surface is followed too.
          return other == face || other->GetSurface()->IsSameAs(face->GetSurface());
        }))
      further.Append(face);
  region.AppendIfAbsent(further);
  // Only faces of the second ring can still join here. If the ring is A, B and C and just A
  // matched, B comes in when it touches A, while C stays out when it does not.
  for (ZavFace* face : around)
    if (std::any_of(further.begin(), further.end(),
                    [&](const ZavFace* each) { return ZavRiloShapeUtilities::AreConnected(face, each); }))
      region.AppendIfAbsent(face);
  return region;
}

// Of a body that may be far larger than the region, its centre tells nothing.
ZavMathPoint GetNearestPoint(const ZavBody& body, const ZavMathPoint& to) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  // The estimated centre is the starting value and remains the answer when no face gives a nearer
  // foot.
  ZavMathPoint nearest = ZavRiloShapeUtilities::EstimateBodyCenterThroughFaceCenter(&body);
  for (const ZavFace* face : faces) {
    const ZavSurface& surface = *face->GetSurface();
    ZavSurParam at;
    // A face without a foot inside its surface limits contributes nothing.
    if (!ZavHoxCreateDistanceMinLim(to, &surface, face->GetSurLimits(), at)) continue;
    if (const ZavMathPoint foot = surface.EvalPoint(at); foot.DistanceTo(to) < nearest.DistanceTo(to)) nearest = foot;
  }
  return nearest;
}

bool Implementation::IsOnPositiveSide() const {
  // Without a body to give the direction, the wall goes to the positive side.
  if (!bodyForThickDirection) return true;
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  const ZavListPtrZavFace faces = On(input, _Faces);
  ZavListPtrZavEdge edges;
  ZavListPtrZavFace own, others;
  // The three lists run in parallel: own[i] and others[i] are the faces on either side of
  // edges[i], counted from 1.
  ZavRiloShapeUtilities::GetCommonBoundingEdges(faces, On(input, _OtherFaces), edges, &own, &others);
  for (int i = edges.Size(); i > 0; --i) {
    const short convexity = TopologicalBasic::GetGlobalSharpness(edges[i], own[i], others[i]).GetConvexity();
    // The first edge from the end of the list that is not flat decides alone: negative convexity
    // means the positive side. The direction body's position matters only when no edge decides.
    if (convexity != 0) return convexity < 0;
  }
  ZavMathVector normal;
  ZavMathPoint at;
  // Without an average normal the answer is the negative side.
  if (!ZavRiloShapeUtilities::EvalAverageNormal(faces, input->GetBody(), normal, at)) return false;
  const ZavMathVector away = at - GetNearestPoint(*bodyForThickDirection, at);
  // Scaling by the length makes this a test on the cosine. With normal (0,0,1), a point at z = 5
  // and the nearest point at z = 2, away is (0,0,3) and 3 exceeds 3 times the resolution: positive
  // side. If both points coincide, 0 > 0 fails and the side is negative.
  return normal.Dot(away) > GetFactory()->GetResolution() * away.Norm();
}

// The skin's faces keep their identity in the wall; all others are new.
ZavPersistentBody* Implementation::Thicken(ZavPersistentBody* region) const {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // One offset is 0, so the region itself forms one side of the wall; the sign of the other puts
  // the material on the chosen side.
  const auto op =
      ZavCreateThickSurface(GetFactory(), &data, region->GetBody(), 0, IsOnPositiveSide() ? Thickness : -Thickness);
  return GetPersistentCellInfra()->RunTopOperator(op.get(), {region}, GetPersistentContext());
}

int Implementation::RunPersistentOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  const ZavListPtrZavFace region = GetRegion();
  ZavListPtrZavCell rest;
  input->GetBody()->GetAllCells(2, rest);
  // What remains are the faces outside the region; the follower gets them as a body later on.
  rest.Remove(ZavListPtrZavCell(region));
  ZavPersistentBody* taken = infra.CreateExtractPersistentBody(input, ZavListPtrZavCell(region));
  ZavPersistentBody* wall = taken ? Thicken(taken) : nullptr;
  // The extracted region is just an intermediate step and goes as soon as the wall exists or has
  // failed.
  infra.RemoveBody(taken);
  // Both failures return 1 before a result is set.
  if (!wall || infra.CreateManifolds(wall, nullptr, GetPersistentContext(), {input}) == E_FAIL) return 1;
  SetPersistentBodyResultAndLastJournalResult(wall, nullptr);

  Faces faces, borders;
  wall->GetAllFaces(faces);
  // Skin faces are also represented in the input body, so this test leaves the faces that
  // thickening created.
  for (ZavPersistentFace* face : faces)
    if (face->HasOnlyRepresentationInTheBody(wall)) borders.Append(face);
  if (borders.IsEmpty()) return 0;
  // The body of the remaining faces is null when the region covers the whole input.
  infra.AppendBorderFacesFollowerList(std::make_unique<ZavRiloBorderFacesFollower>(
      &infra, input, borders, rest.IsEmpty() ? nullptr : infra.CreateExtractPersistentBody(input, rest),
      numOperatorIdForFollower));
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

void Implementation::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (ZavFace* face : On(GetInputPersistentBodyWithCheck(), _Faces)) AddInputObject(face, 33);
  if (bodyForThickDirection) AddInputBody(bodyForThickDirection);
  ZavRiloRemoveRedoOperator::RequireDefinitionOfInputAndOutputObjects();
}

// Writing and reading share this sequence, so the order of the calls is the record format. A new
// field needs a higher Newest and a Since test, as the other faces have; in records older than 2
// their list stays empty.
void Implementation::Inputs::Exchange(ZavOperatorRecord& record) {
  record.CountedObjects(faces, "NbInputFaces");
  if (record.Since(2)) record.CountedObjects(otherFaces, "NbAddtionalFaces");
  // The flag goes ahead of the object so that a reader knows whether one follows. When writing it
  // comes from the pointer; when reading, the record sets it.
  bool hasDirection = bodyForThickDirection != nullptr;
  record.Flag(hasDirection, "BodyForThickDirectionExist");
  if (hasDirection) record.Object(bodyForThickDirection);
  record.Long(numOperatorId, "NumOperatorIDForFollower");
}

void Implementation::WriteInput(ZavMathStream& stream) {
  ZavRiloRemoveRedoOperator::WriteInput(stream);
  ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
  ZavWriteInputs(stream,
                 Inputs{On(input, _Faces), On(input, _OtherFaces), bodyForThickDirection, numOperatorIdForFollower});
}

void Implementation::Dump(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::Dump(output);
  ZavDumpBanner(output, 29, "#     CreateBorderFaces        ");
  // Prints the tags of the faces as they are in the input body, not of the persistent faces.
  const auto dump = [&](const char* title, const Faces& faces) {
    output << title << "\n";
    for (const ZavFace* face : On(GetInputPersistentBodyWithCheck(), faces)) output << face->GetTag() << "\n";
  };
  dump("#   Input Face List", _Faces);
  if (!_OtherFaces.IsEmpty()) dump("#   Additional Face List", _OtherFaces);
  if (bodyForThickDirection) output << "Body for thick direction : " << bodyForThickDirection->GetTag() << "\n";
  output << "NumOperatorIDForFollower : " << numOperatorIdForFollower << "\n\n";
}

}  // namespace

const ZavString* ZavRiloCreateBorderFacesOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloCreateBorderFaces;
}

void ZavRiloCreateBorderFacesOpe::SetBodyForThickDirection(ZavBody* body) {
  // The cast holds because the creation functions give the front an Implementation and nothing
  // else.
  static_cast<Implementation&>(*GetPersistentOperatorImpl()).bodyForThickDirection = body;
}

void ZavRiloCreateBorderFacesOpe::SetNumOperatorIdForFollowerFromUnstream(int number) {
  static_cast<Implementation&>(*GetPersistentOperatorImpl()).numOperatorIdForFollower = number;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::CreateBorderFaces;

std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavCreateRiloCreateBorderFacesOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const Faces& faces,
    const Faces& otherFaces, ZavRiloInfra* infra, int numOperatorId) {
  // The comma expression calls ZavHoxnull first and then yields the null pointer.
  if (!factory || !data || !body || !infra) return ZavHoxnull(), nullptr;
  FYNTraceLevel1or2(TraceNumber, 0);
  auto op = std::make_unique<ZavRiloCreateBorderFacesOpe>(
      factory, *data, std::make_unique<Implementation>(*data, body, faces, otherFaces, *infra, numOperatorId));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavCreateRiloCreateBorderFacesOpe(ZavGeoFactory& factory,
                                                                               const ZavTopData& data, ZavBody& body,
                                                                               const ZavListPtrZavFace& faces,
                                                                               const ZavListPtrZavFace& otherFaces) {
  FYNTraceLevel1or2(TraceNumber, 0);
  auto op = std::make_unique<ZavRiloCreateBorderFacesOpe>(
      &factory, data, std::make_unique<Implementation>(&factory, data, &body, faces, otherFaces));
  FYNTraceLevel1or2(TraceNumber, 1);
  return op;
}

std::unique_ptr<ZavRiloCreateBorderFacesOpe> ZavLoadRiloCreateBorderFaces(ZavMathStream& stream, double scale) {
  using Front = ZavRiloCreateBorderFacesOpe;
  return ZavLoadOperator<Front, Implementation::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloCreateBorderFacesOpe(*recorded.factory, recorded.data, *recorded.GetBody(), inputs.faces,
                                                   inputs.otherFaces);
    // The creation function for plain faces takes neither the direction body nor the number, so
    // both are set before the operator is handed back.
    front->SetBodyForThickDirection(inputs.bodyForThickDirection);
    front->SetNumOperatorIdForFollowerFromUnstream(inputs.numOperatorId);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloCreateBorderFaces)
