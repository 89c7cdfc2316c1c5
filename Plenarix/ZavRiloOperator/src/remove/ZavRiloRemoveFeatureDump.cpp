// What a removal of features tells about itself.

#include "TraceNumbers.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloRemoveFeature.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

// Puts the state of a removal into words, either on an output that the caller hands in or on the
// trace stream asked for here with TraceNumber. Dump and DumpOutput let the base operator speak
// first and then add the options, the selection, the followers and the result data. The methods
// for a run fetch the stream themselves, at level 1 before it, 3 for its passes and 2 for its
// status, and leave at once when they get none. They read the pass counters, the selected faces
// and the followers that the run keeps up to date. DumpFollowers does more than print, since it
// also gives names to the bodies that it lists.
static constexpr int TraceNumber = TraceNumbers::RemoveFeature;

// Takes a null pointer as well as a persistent body that has no body behind it; both print NULL.
// Cells of dimension 2 are the faces. Either way the line is ended here, so callers add no line
// break.
static void DumpBody(ZavHoxOutput& output, const char* label, const ZavPersistentBody* body) {
  output << label;
  if (body && body->GetBody())
    output << "tag" << body->GetTag() << "   - " << body->GetBody()->GetNbCells(2) << " faces\n";
  else
    output << "NULL\n";
}

// --- Options and selection --------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::Dump(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::Dump(output);
  DumpInput(output);
}

void ZavRiloRemoveFeature::DumpInput(ZavHoxOutput& output) const {
  output << "\n";
  settings.Dump(output);
  output << " _HasRemoveFilletStoppedOnJoint= " << filletStoppedOnJoint << "\n";
  ZavfynUtilDebug::DumpList(_SelectedFaces, "FacesToRemove", output);
  ZavfynUtilDebug::DumpList(sensitiveManifolds, "_SensitiveDM", output);
  output << "\n#     _PersistentLimitingBodies            \n";
  // GetLimitingBodies has already left out entries without a body, which is why the tag is read
  // without a test.
  for (const ZavBody* body : GetLimitingBodies()) output << body->GetTag() << "\n";
  output << "\n";
}

// --- During a run -----------------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::DumpBeforeRun() const {
  ZavHoxOutput* trace = GetFYNTraceOuput(1, TraceNumber);
  if (!trace) return;
  DumpBody(*trace, "RemoveFeature InputBody        : ", GetInputPersistentBody());
  DumpInput(*trace);
}

void ZavRiloRemoveFeature::DumpPass(const ZavPersistentBody* body, const ZavListPtrZavManifold& remaining,
                                    const ZavListPtrZavManifold& pass) const {
  ZavHoxOutput* trace = GetFYNTraceOuput(3, TraceNumber);
  if (!trace) return;
  *trace << "RemoveFeature _ManifoldNumPass : " << _NbManifoldPasses << "\n";
  DumpBody(*trace, "RemoveFeature BodyToModify     : ", body);
  ZavfynUtilDebug::DumpList(remaining, "CurrentManifoldsToRemove", *trace);
  ZavfynUtilDebug::DumpList(pass, "FirstManifoldsToRemove", *trace);
}

// PeelFillets calls this right after the remover, before it follows its lists onto the new body.
// The lists therefore still belong to the input body, and failed holds just what the remover
// reported. A null result means that nothing came off, and prints NULL.
void ZavRiloRemoveFeature::DumpFilletPass(const ZavPersistentBody* body, const ZavPersistentBody* result,
                                          const Features& remaining, const Features& pass,
                                          const Features& failed) const {
  ZavHoxOutput* trace = GetFYNTraceOuput(3, TraceNumber);
  if (!trace) return;
  *trace << "RemoveFeature _ManifoldNumPass : " << _NbManifoldPasses << "\n"
         << "RemoveFeature _FilletNumPass   : " << _NbFilletPasses << "\n";
  DumpBody(*trace, "RemoveFeature InputWorkBody    : ", body);
  DumpBody(*trace, "RemoveFeature ResultWorkBody   : ", result);
  ZavfynUtilDebug::DumpList(remaining, "AllRemainingManifoldsToRemove", *trace);
  ZavfynUtilDebug::DumpList(pass, "CurrentManifoldsToRemove", *trace);
  ZavfynUtilDebug::DumpList(failed, "FailedToRemoveManifolds", *trace);
}

// SetAside comes here last, so remaining is already without failedWith. The second list can be
// longer than the first through propagation, and lacks the corner patches that turned out to be
// reusable.
void ZavRiloRemoveFeature::DumpFilletPassFailures(const Features& failed, const Features& failedWith,
                                                  const Features& remaining) const {
  ZavHoxOutput* trace = GetFYNTraceOuput(3, TraceNumber);
  if (!trace) return;
  ZavfynUtilDebug::DumpList(failed, "UnremovableFilletMFBeforePropag", *trace);
  ZavfynUtilDebug::DumpList(failedWith, "UnremovableFilletMFAfterPropag", *trace);
  ZavfynUtilDebug::DumpList(remaining, "RemainingManifoldsToRemove", *trace);
}

void ZavRiloRemoveFeature::DumpStatus(bool succeeded, const ZavPersistentBody* result) const {
  ZavHoxOutput* trace = GetFYNTraceOuput(2, TraceNumber);
  if (!trace) return;
  // A missing body counts as 0 faces, so the subtraction below needs no test. It gives a net
  // number: 120 faces before and 112 after print 8, even if ten went and two new ones closed the
  // gap.
  const auto faces = [](const ZavPersistentBody* body) {
    return body && body->GetBody() ? body->GetBody()->GetNbCells(2) : 0;
  };
  *trace << "RemoveFeature Status           : " << (succeeded ? "Ok" : "Ko") << "\n";
  DumpBody(*trace, "RemoveFeature InputBody        : ", GetInputPersistentBody());
  *trace << "RemoveFeature InitialFaces     : " << _SelectedFaces.Size() << " Faces\n";
  DumpBody(*trace, "RemoveFeature ResultBody       : ", result);
  *trace << "RemoveFeature Nb Removed Faces : " << faces(GetInputPersistentBody()) - faces(result) << "\n"
         << "RemoveFeature Nb Manifold Pass : " << _NbManifoldPasses << "\n"
         << "RemoveFeature Nb Fillet Pass   : " << _NbFilletPasses << "\n";
}

// --- Afterwards -------------------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::DumpOutput(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::DumpOutput(output);
  // The followers point to bodies on the way. MoveOn keeps these bodies in this mode, so they can
  // still be named and listed here.
  if (settings.GetMorvanexMode()) DumpFollowers(output);
  if (resultData) resultData->Dump(output);
}

// What came off, in the order in which it did, and after it the sums. Bodies on the way are named after the followers
// that lead from them.
void ZavRiloRemoveFeature::DumpFollowers(ZavHoxOutput& output) const {
  int toFillet = 0, toChamfer = 0, toDraft = 0, bodies = 0, number = 0, firstOfBody = 0;
  ZavBody* current = nullptr;
  // Closes the group of followers that start from the current body. Followers 1 to 3 on one body
  // and 4 on the next give RF_Follower#1-3 and RF_Follower#4. Before the first body there is
  // nothing to name.
  const auto nameBody = [&](int last) {
    if (!current) return;
    std::string name = "RF_Follower#" + std::to_string(firstOfBody);
    if (last > firstOfBody) name += "-" + std::to_string(last);
    ZavfynUtilDebug::PutNameOnBody(current, name);
    output << " (" << name << ")";
  };
  output << "----------------------Morvanex----------------------------------------------------------------------------"
            "---------\n"
         << "Nb Followers = " << static_cast<int>(_Followers.size()) << "\n";
  for (const auto& follower : _Followers) {
    ZavBody* body = follower->GetInitialBodyWithoutContextualFeature();
    // Compares with the body just before and no further back, so the followers of one body have to
    // stand in a row to share a name. A follower without a body leaves the current group open and
    // still takes a number.
    if (body && body != current) {
      // Must come before the number goes up: it is still that of the last follower of the body
      // before.
      nameBody(number);
      current = body, firstOfBody = number + 1, ++bodies;
    }
    // The break is written ahead of a follower, not after it, so that the name of a finished body
    // lands on the line of its last follower.
    if (++number > 1) output << "\n";
    if (body) output << "Follower[" << number << "] : ";
    if (const ZavRiloBoneFollower* bone = follower->GetAsBoneFollower()) {
      // A bone without a contextual manifold, or with one that is no fillet, counts as a chamfer.
      const bool fillet = bone->GetContextualManifold() && bone->GetContextualManifold()->GetAsBoneFillet();
      const int edges = bone->GetEdgesToFillet().Size();
      (fillet ? toFillet : toChamfer) += edges;
      output << "Nb Edges = " << edges << " to " << (fillet ? "Fillet" : "Chamfer");
    } else if (const ZavRiloDraftFollower* draft = follower->GetAsDraftFollower()) {
      ZavListPtrZavFace faces;
      if (draft->GetDraftManifold()) draft->GetDraftManifold()->GetFaces(faces);
      toDraft += faces.Size();
      output << "Nb Faces = " << faces.Size() << " to Draft";
    } else {
      output << "---> need to be coded\n";
    }
    if (body) output << " , from Body" << body->GetTag();
  }
  // No further body comes to close the last group, so it is closed here.
  nameBody(number);
  output << "\n\n--- Follower Synthesis ---\n"
         << "Nb Followers = " << number << "\nNb Bodies    = " << bodies << "\nNb Edges to Fillet  = " << toFillet
         << "\nNb Edges to Chamfer = " << toChamfer << "\nNb Faces to Draft   = " << toDraft << "\n";
}
