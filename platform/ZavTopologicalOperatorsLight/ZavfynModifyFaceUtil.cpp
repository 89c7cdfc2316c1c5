/*
 * Wraps operators for persistent bodies and adds plain helpers for orientations, checks and simple
 * bodies. Operator calls go through Run, directly or by RunOnPair and RunOnOne: it unwraps the
 * persistent bodies, makes the operator on the plain ones and lets the infrastructure run it.
 * Removing faces and inverting a skin need no operator, so they build a plain body and hand it to
 * CreatePersistentBodyFromJournal. The body lists count from 1, so bodies[1] is the first input.
 */
#include "ZavfynModifyFaceUtil.h"

#include "CombineKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "ZavBodyChecker.h"
#include "ZavBodyKernel.h"
#include "ZavCloseOperator.h"
#include "ZavCompatibleForHox.h"
#include "ZavDynBoolean.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavMathKernel.h"
#include "ZavNewTopAssemble.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRelimitByVolume.h"
#include "ZavRemoveEdgePlus.h"
#include "ZavTopBoundary.h"
#include "ZavTopClashOperator.h"
#include "ZavTopIntersect.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"

namespace {

using Bodies = ZavListPtrZavPersistentBody;

// Refuses a null context, one without infrastructure and one without a factory, so that callers
// can use GetFactory(1) unchecked afterwards.
ZavPersistentCellInfra& InfraOf(ZavfynPersistentContext* context) {
  ZavPersistentCellInfra* infra = context ? context->GetPersistentCellInfra() : nullptr;
  if (!infra || !context->GetFactory(1)) ZAV_THROW(InvalidInternalData);
  return *infra;
}

// Gives one plain body for each persistent one in the same order, which the lambdas below rely on
// when they pick by position. A null entry, or one without a body, throws before an operator is
// made.
ZavListPtrZavBody BodiesOf(const Bodies& persistentBodies) {
  ZavListPtrZavBody bodies;
  for (const ZavPersistentBody* body : persistentBodies) {
    if (!body || !body->GetBody()) ZAV_THROW(InvalidInternalData);
    bodies.Append(body->GetBody());
  }
  return bodies;
}

// Makes an operator on the plain bodies with a journal of its own, and runs it in the infrastructure.
template <class Create>
ZavPersistentBody* Run(ZavfynPersistentContext* context, const Bodies& inputs, ZavHoxJournalList* journal,
                       const Create& create) {
  ZavPersistentCellInfra& infra = InfraOf(context);
  // The operator writes here and not into the caller's journal, so that a run without a result
  // leaves that one as it was. Journal and data are declared before the operator because
  // destruction goes in reverse order, and it must not outlive what it points to.
  ZavHoxJournalList ownJournal(context->GetSoftwareConfiguration());
  const ZavTopData data(context->GetSoftwareConfiguration(), &ownJournal);
  const std::unique_ptr<ZavTopOperator> op = create(context->GetFactory(1), &data, BodiesOf(inputs));
  // The operator holds the plain bodies; the infrastructure gets the persistent ones in the same
  // order.
  ZavPersistentBody* result = infra.RunTopOperator(op.get(), inputs, context);
  if (result) ownJournal.Duplicate(journal);
  return result;
}

// The same for the many operators that take two bodies and nothing else.
template <class Operator, class... Options>
ZavPersistentBody* RunOnPair(ZavfynPersistentContext* context, ZavPersistentBody* a, ZavPersistentBody* b,
                             ZavHoxJournalList* journal, Options... options) {
  return Run(context, {a, b}, journal,
             [&](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
               // Options go between data and the bodies, so an operator fits here only if its
               // constructor takes them in that place. For CallNewBooleanUnion the arguments are
               // factory, data, Union, then the bodies of a and b.
               return std::make_unique<Operator>(factory, data, options..., bodies[1], bodies[2]);
             });
}
// The form for one body; it has no place for options.
template <class Operator>
ZavPersistentBody* RunOnOne(ZavfynPersistentContext* context, ZavPersistentBody* body, ZavHoxJournalList* journal) {
  return Run(context, {body}, journal,
             [](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
               return std::make_unique<Operator>(factory, data, bodies[1]);
             });
}

// An empty body has no extent to size a plane or cylinder by, so it is refused like a null one.
Bnd_Box BoxAround(const ZavBody* reference) {
  if (!reference || reference->GetNbDomains() == 0) ZAV_THROW(InvalidInternalData);
  return BoxOf(ZavShapeOf(*reference));
}

}  // namespace

ZavPersistentBody* ZavfynModifyFaceUtil::CallCompatible(ZavfynPersistentContext* context, ZavPersistentBody* a,
                                                        ZavPersistentBody* b, ZavHoxJournalList* journal) {
  return RunOnPair<ZavCompatibleForHox>(context, a, b, journal);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallMultiBodyMerger(const Bodies& bodies, ZavfynPersistentContext* context,
                                                             ZavHoxJournalList* journal, bool simplify) {
  return Run(context, bodies, journal,
             [&](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& inputs) {
               auto merger = std::make_unique<ZavJexMultiBodyMergerOpe>(factory, data, inputs);
               // Has to be set here, while the type is still known: Run holds the operator as a
               // plain ZavTopOperator.
               merger->SetSimplificationBetweenVolums(simplify);
               return merger;
             });
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallNewBooleanUnion(ZavPersistentBody* a, ZavPersistentBody* b,
                                                             ZavfynPersistentContext* context,
                                                             ZavHoxJournalList* journal) {
  return RunOnPair<ZavDynBoolean>(context, a, b, journal, ZavDynBooleanType::Union);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallNewBooleanDiff(ZavPersistentBody* a, ZavPersistentBody* b,
                                                            ZavfynPersistentContext* context,
                                                            ZavHoxJournalList* journal) {
  // The order of a and b is kept on the way to the operator, and a difference, unlike a union,
  // depends on it.
  return RunOnPair<ZavDynBoolean>(context, a, b, journal, ZavDynBooleanType::Difference);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallIntersect(ZavPersistentBody* a, ZavPersistentBody* b,
                                                       ZavfynPersistentContext* context, ZavHoxJournalList* journal) {
  return RunOnPair<ZavTopIntersect>(context, a, b, journal);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallRelimitByVolume(ZavPersistentBody* volume, ZavPersistentBody* body,
                                                             ZavfynPersistentContext* context,
                                                             ZavHoxJournalList* journal) {
  // The inputs are turned round against the parameters: the body to be limited comes first and the
  // volume second, which is how ZavRelimitByVolume is given them.
  return Run(context, {body, volume}, journal,
             [](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
               auto relimit = std::make_unique<ZavRelimitByVolume>(factory, data, bodies[1], bodies[2]);
               relimit->SetMode(ZavRelimitMode::Inside);
               return relimit;
             });
}

bool ZavfynModifyFaceUtil::CallClashFound(ZavPersistentBody* a, ZavPersistentBody* b,
                                          ZavfynPersistentContext* context) {
  // Called for its checks alone; the comparison below uses neither the infrastructure nor a
  // journal.
  InfraOf(context);
  const ZavListPtrZavBody bodies = BodiesOf({a, b});
  return CallIsIntersecting(bodies[1], bodies[2]);
}

bool ZavfynModifyFaceUtil::CallIsIntersecting(ZavBody* a, ZavBody* b) {
  if (!a || !b) ZAV_THROW(InvalidInternalData);
  try {
    // Works on the shapes directly, so no result body is made, unlike with ZavTopClashOperator. A
    // null common shape means that the bodies lie apart.
    return !CommonPart(ZavShapeOf(*a), ZavShapeOf(*b)).shape.IsNull();
  } catch (const KernelFailure&) {
    return true;  // what cannot be compared counts as a clash
  }
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallAssembleShell(const Bodies& skins, ZavfynPersistentContext* context,
                                                           const double* tolerance, ZavHoxJournalList* journal) {
  return Run(context, skins, journal,
             [&](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
               auto assemble = std::make_unique<ZavNewTopAssemble>(factory, data, bodies);
               // A null pointer keeps the operator's own default of 0.001.
               if (tolerance) assemble->SetTolerance(*tolerance);
               return assemble;
             });
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallSplitShell(ZavPersistentBody* skin, ZavPersistentBody* cutter,
                                                        ZavHybSelectionMode mode, ZavfynPersistentContext* context,
                                                        ZavHoxJournalList* journal) {
  return Run(context, {skin, cutter}, journal,
             [&](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
               // RunOnPair does not fit, since here the mode follows the bodies in the
               // constructor.
               return std::make_unique<ZavTopSplitShell>(factory, data, bodies[1], bodies[2], mode);
             });
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallCloseOperator(ZavPersistentBody* skin, ZavfynPersistentContext* context,
                                                           ZavHoxJournalList* journal) {
  return RunOnOne<ZavCloseOperator>(context, skin, journal);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallRemoveFacesInShell(ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                                ZavfynPersistentContext* context) {
  ZavListPtrZavCell others;
  // BodiesOf refuses a null body, which is why body->GetBody() can be used below without a test.
  BodiesOf({body})[1]->GetAllCells(2, others);
  others.Remove(ZavListPtrZavCell(faces));
  ZavPersistentCellInfra& infra = InfraOf(context);
  ZavBody* rest = ZavfynBodyUtil::CreateBodyByExtract(others, body->GetBody());
  if (!rest) return nullptr;
  // No operator reports what happened here, so the deletions are written by hand.
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  ZavListPtrZavCell gone = faces;
  // The edges and vertices of the removed faces may go with them; neighbouring faces name the same
  // ones, hence the removal of duplicates.
  for (const ZavFace* face : faces) face->GetCells(1, gone), face->GetCells(0, gone);
  gone.RemoveDuplicates();
  // Take two triangles with a common edge and remove one: its face, 3 edges and 3 vertices make 7
  // candidates. The shared edge and its 2 vertices are still in the rest, so 4 cells are reported.
  for (ZavCell* cell : gone)
    if (!rest->Contains(cell)) journal.ReportDeletion(cell);
  return infra.CreatePersistentBodyFromJournal(rest, {body}, &journal);
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallRemoveEdgePlus(ZavPersistentBody* skin, const ZavListPtrZavEdge& edges,
                                                            ZavfynPersistentContext* context, ZavListPtrZavEdge& left,
                                                            bool allowPartial) {
  return Run(
      context, {skin}, nullptr, [&](ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies) {
        // Without allowPartial the operator gets null in place of the list, and left is not
        // touched.
        return std::make_unique<ZavRemoveEdgePlus>(factory, data, bodies[1], edges, allowPartial ? &left : nullptr);
      });
}

ZavPersistentBody* ZavfynModifyFaceUtil::CallInvertShellOrientation(ZavPersistentBody* skin,
                                                                    ZavfynPersistentContext* context) {
  ZavPersistentCellInfra& infra = InfraOf(context);
  ZavBody* body = BodiesOf({skin})[1];
  // The turned shape becomes a new body in the context's factory and takes over the name of the
  // old one.
  ZavBody* turned = ZavBodyOf(*context->GetFactory(1), TurnRound(ZavShapeOf(*body)).shape, body->GetName());
  return infra.CreatePersistentBodyFromJournal(turned, {skin}, nullptr);
}

ZavPersistentBody* ZavfynModifyFaceUtil::ComputeBoundingWires(ZavPersistentBody* skin,
                                                              ZavfynPersistentContext* context) {
  return RunOnOne<ZavTopBoundary>(context, skin, nullptr);
}

bool ZavfynModifyFaceUtil::CheckResultWithAutoCheck(const ZavPersistentBody* result, const ZavPersistentBody* input) {
  // A null result answers false rather than throwing. A missing input means that the result is
  // checked in full.
  return result && ZavBodyChecker::IsValid(result->GetBody(), input ? input->GetBody() : nullptr);
}

short ZavfynModifyFaceUtil::ComputeOrientationFaceVsShell(ZavFace* face, const ZavBody* body) {
  short orientation = 0;
  // A false answer from GetShell throws as a null argument does, so the starting 0 is not passed
  // off as an orientation.
  if (!face || !body || !body->GetShell(face, &orientation)) ZAV_THROW(InvalidInternalData);
  return orientation;
}

short ZavfynModifyFaceUtil::ComputeOrientationSurfaceVsShell(ZavFace* face, const ZavBody* body) {
  // The null checks sit in this call, so face can be used after it.
  const short ofFace = ComputeOrientationFaceVsShell(face, body);
  short onSurface = 1;
  face->GetSurface(&onSurface);
  // Two reversals cancel: -1 times -1 gives 1. The value 2 is passed on as it is, since a product
  // with -1 would make it -2.
  return ofFace == 2 ? ofFace : static_cast<short>(ofFace * onSurface);
}

ZavMathVector ZavfynModifyFaceUtil::ComputeNormalVsShell(ZavFace* face, const ZavBody* body, const ZavSurParam* at) {
  const short orientation = ComputeOrientationFaceVsShell(face, body);
  ZavMathVector normal;
  // Without a given parameter the normal is taken at the face's inner one.
  face->EvalNormal(at ? *at : face->GetInnerParam(), normal);
  // Only -1 turns the normal; with 2 it stays as evaluated.
  return orientation == -1 ? -normal : normal;
}

ZavBody* ZavfynModifyFaceUtil::CreateBodyFromMathPlane(const ZavMathPlane& plane, ZavGeoFactory* factory,
                                                       const ZavBody* reference) {
  if (!factory) ZAV_THROW(InvalidInternalData);
  // The reference serves for its box alone; the new body is made in the given factory, not in that
  // of the reference.
  return ZavBodyOf(*factory, PlaneThrough(KernelAxes(plane), BoxAround(reference)));
}

ZavBody* ZavfynModifyFaceUtil::CreateBodyCylinder(const ZavMathAxis& axis, double radius, const ZavBody* reference) {
  // Must come first: it refuses a null reference before GetFactory is called on it.
  const Bnd_Box box = BoxAround(reference);
  return ZavBodyOf(*reference->GetFactory(), CylinderThrough(KernelAxes(axis), radius, box));
}

ZavBody* ZavfynModifyFaceUtil::ComputeBodyFromBoundingBox(const ZavMathBox& box, ZavGeoFactory* factory) {
  if (!factory) ZAV_THROW(InvalidInternalData);
  // Bnd_Box takes the minimum corner first, so the low limit has to stand before the high one.
  return ZavBodyOf(*factory, SolidOf(Bnd_Box(KernelPoint(box.GetLowLimit()), KernelPoint(box.GetHighLimit()))));
}
