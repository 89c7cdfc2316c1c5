/*
 * Offers the symmetry search to callers: it creates the operator for a plain or a persistent body
 * and reads the planes back from the implementation after a run. The second half handles records:
 * the loader rebuilds the operator, and ZavPlanesOfSymmetry carries the planes found so that they
 * can be written, printed and compared with those of a replay.
 */
#include "ZavRiloShapeAutoMirrorOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavRiloShapeAutoMirrorImpl.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavfynInputs.h"

using Front = ZavRiloShapeAutoMirrorOpe;
using Impl = ZavRiloShapeAutoMirrorImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // A local static is built on the first call, so the metaclass of the base exists by then,
  // whatever the order of static initialization.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeAutoMirrorOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeAutoMirror;
}

// Takes the reduced list of orthogonal planes, not all candidates, together with the counts of the
// election.
ZavPlanesOfSymmetry Front::GetFindings() const {
  const auto& implementation = static_cast<const Impl&>(*RequireExtensible());
  return {GetPlaneOfSymmetryList(), implementation.nbVotedFor, implementation.mostVotes};
}

std::vector<ZavMathPlane> Front::GetPlaneOfSymmetryList() const {
  return static_cast<const Impl&>(*RequireExtensible()).GetPlaneOfSymmetryList();
}

// Succeeds only if the run found exactly one candidate, and leaves the plane untouched otherwise.
// It counts all candidates: three planes at 60 degrees give false here, although
// GetPlaneOfSymmetryList returns one.
bool Front::GetPlaneOfSymmetry(ZavMathPlane& plane) const {
  const auto& candidates = static_cast<const Impl&>(*RequireExtensible()).GetCandidates();
  if (candidates.size() != 1) return false;
  plane = candidates[0];
  return true;
}

std::unique_ptr<Front> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                       const ZavListPtrZavFace& faces) {
  // A missing input yields a null pointer, after the call of ZavHoxnull() in the comma expression.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), faces));
}

// Does the same for a persistent body, whose infrastructure is supplied by the caller.
std::unique_ptr<Front> ZavCreateRiloShapeAutoMirrorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                       ZavPersistentBody* body, ZavRiloInfra& infra,
                                                       const ZavListPtrZavFace& faces) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{body},
                                                        data->GetSoftwareConfiguration(), infra, faces));
}

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavLoadRiloShapeAutoMirror(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    // Null entries must go, because the implementation dereferences each face when it is dumped.
    inputs.faces.RemoveNulls();
    return ZavCreateRiloShapeAutoMirrorOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
  });
}
ZAV_REPLAY_LOADER(RiloShapeAutoMirror)

void ZavPlanesOfSymmetry::Exchange(ZavOperatorRecord& record) {
  // Version 0 holds no planes. Version 1 holds a count and the planes, and from version 2 a flag
  // precedes them; when it is false, nothing follows.
  if (record.Before(1)) return;
  bool found = !planes.empty();
  if (record.Since(2)) record.Flag(found, "resultOK");
  if (!found && !record.Before(2)) return;
  // When writing, the count is the current size and resize changes nothing; when loading, it makes
  // room for the planes to be read. The vote counts are not recorded.
  planes.resize(record.Count(static_cast<int>(planes.size()), "nbPlanes"));
  // Version 1 records carry the key without the second r, so both spellings are needed.
  for (ZavMathPlane& plane : planes) record.Plane(plane, record.Before(2) ? "mirroMathPlane" : "mirrorMathPlane");
}

static void DumpPlane(const ZavMathPlane& plane, ZavHoxOutput& output) {
  const ZavMathPoint& origin = plane.GetOrigin();
  const ZavMathDirection& normal = plane.GetNormal();
  output << origin.GetX() << " " << origin.GetY() << " " << origin.GetZ() << ", " << normal.GetX() << " "
         << normal.GetY() << " " << normal.GetZ() << "\n";
}

void ZavPlanesOfSymmetry::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 21, "#     AutoMirror       ");
  if (planes.empty()) return;
  output << "Number of planes of symmetry : ";
  // Votes mean that the planes come from an election: the first number is then how many planes
  // were candidates, and just the winner is printed. Otherwise it is the number of planes, which
  // are listed from 1.
  if (nbVotedFor > 0) {
    output << nbVotedFor << "\nNumber of Symmetries for the result plane : " << mostVotes
           << "\nResult plane of symmetry\n";
    return DumpPlane(planes[0], output);
  }
  output << static_cast<int>(planes.size()) << "\n";
  for (size_t i = 0; i < planes.size(); ++i) {
    output << "Result plane of symmetry num " << static_cast<int>(i + 1) << " : \n";
    DumpPlane(planes[i], output);
  }
}

// Prints planes in a layout of its own, without banner or vote counts.
void ZavPlanesOfSymmetry::DumpRecorded(ZavHoxOutput& output) const {
  for (size_t i = 0; i < planes.size(); ++i) {
    output << "Mirror Plane num : " << static_cast<int>(i + 1) << "\n";
    DumpPlane(planes[i], output);
    output << "----------------------------\n";
  }
}

bool ZavPlanesOfSymmetry::Matches(const ZavPlanesOfSymmetry& recorded, ZavHoxOutput& output) const {
  const bool isSame =
      std::is_permutation(planes.begin(), planes.end(), recorded.planes.begin(), recorded.planes.end(),
                          [](const auto& a, const auto& b) { return ZavRiloShapeMathUtilities::AreSamePlane(a, b); });
  if (!isSame)
    output << "Planes of symmetry: " << static_cast<int>(planes.size()) << " instead of "
           << static_cast<int>(recorded.planes.size()) << ", or others\n";
  return isSame;
}
