/*
 * Looks up the symmetric counterpart of one cell or cell manifold across a mirror plane, among the
 * bodies that the operator knows. The front only forwards: its setters fill the implementation,
 * the run leaves the answer in `image`, and the getters and GetFindings read it from there. The
 * element and the mirror must therefore be set before the run and the result fetched after it. The
 * plane is kept as an identifier and resolved through the current services when it is needed. For
 * replay, the inputs are written and read through Inputs, and the answer through ZavMirrorImage,
 * which can be compared with a recorded one.
 */
#include "ZavRiloShapeMirrorNavigatorOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeInputs.h"
#include "ZavWumBaseServices.h"
#include "ZavfynInputs.h"

using Front = ZavRiloShapeMirrorNavigatorOpe;

namespace {

// What a record holds beyond the base operator's part. Exchange both writes and reads it, so the
// order of its calls is the format. WriteInput fills the fields by position, so they can't be
// reordered here alone.
struct Inputs {
  static constexpr short Newest = 1;
  bool isManifold = false;
  ZavGeometry* element = nullptr;
  ZavBody* body = nullptr;
  int mirror = 0;
  ZavRiloShapeInputs others;

  // Works in both directions: locals are set from the members before each call on the record and
  // stored back afterwards, which has an effect only when reading.
  void Exchange(ZavOperatorRecord& record) {
    record.Flag(isManifold, "");
    ZavCell* cell = ZavCast<ZavCell>(element);
    ZavCellManifold* manifold = ZavCast<ZavCellManifold>(element);
    // The flag had to come first, because on reading nothing else tells which type of object
    // follows.
    isManifold ? record.Object(manifold) : record.Object(cell);
    element = manifold ? static_cast<ZavGeometry*>(manifold) : cell;
    // The body is optional. The flag says whether an object follows; when it is false on reading,
    // `body` keeps its null.
    bool hasBody = body != nullptr;
    record.Flag(hasBody, "");
    if (hasBody) record.Object(body);
    record.Long(mirror, "");
    others.Exchange(record);
  }
};

// Holds the inputs and, after a run, the answer. One `element` pointer serves for cells and
// manifolds, so the methods find out the kind by casting.
class Impl : public ZavRiloShapeExtTopOperator {
 public:
  using ZavRiloShapeExtTopOperator::ZavRiloShapeExtTopOperator;

  ZavGeometry* element = nullptr;
  ZavBody* elementBody = nullptr;
  int mirror = 0;  // among the services
  ZavGeometry* image = nullptr;

  // Appends the plane to the operator's own services, keeps the identifier that this yields and
  // makes those services the current ones, since GetPlane searches only there.
  void SetPlane(const ZavMathPlane& plane) {
    mirror = _OwnServices.AppendMirrorPlane(plane);
    SetWumBaseServices(&_OwnServices);
  }

  // Resolves `mirror` anew at each call. It throws without services, when no definition has the
  // identifier, and when the one found has no plane.
  const ZavMathPlane& GetPlane() const {
    if (!GetWumBaseServices()) ZAV_THROW(InvalidInternalData);
    const auto& known = GetWumBaseServices()->GetDefinitions();
    const auto found =
        std::find_if(known.begin(), known.end(), [&](const auto& each) { return each.identifier == mirror; });
    if (found == known.end() || !found->plane) ZAV_THROW(InvalidInternalData);
    return *found->plane;
  }

  // Returns 0 even when nothing symmetric was found; a null `image` is the only sign of that.
  int RunPersistentOperator() override {
    ZavListPtrZavBody bodies{GetInputBody()};
    if (GetBodiesInSession()) bodies.AppendIfAbsent(*GetBodiesInSession());
    if (elementBody) bodies.AppendIfAbsent(elementBody);
    // The utilities depend on the bodies alone, as the plane is passed with each query. They are
    // kept between runs while the set of bodies is the same in whatever order, so several elements
    // or planes can be tried without building them again.
    if (!_Sides || !bodies.IsSameSet(_Bodies)) _Sides = std::make_unique<ZavRiloMirrorUtilities>(bodies);
    _Bodies = bodies;
    // Cleared first, so that a run that throws or finds nothing doesn't leave the answer of the
    // previous one.
    image = nullptr;
    if (const auto* cell = ZavCast<ZavCell>(element)) image = _Sides->GetSymmetricCell(cell, GetPlane());
    if (const auto* manifold = ZavCast<ZavCellManifold>(element))
      image = _Sides->GetSymmetricCellManifold(manifold, GetPlane());
    return 0;
  }

  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeMirrorNavigator; }

  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(GetInputBody(), 33);
    // Declared only if set: the element may be given without a body of its own.
    if (elementBody) AddInputBody(elementBody, 33);
    AddInputObject(element, 33);
    ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  }

  void WriteInput(ZavMathStream& stream) override {
    // The record has no flag for a missing element, so writing stops here instead.
    if (!element) ZAV_THROW(InvalidInternalData);
    SetFullyDefinedForInputAndOutputObjects(false);  // another body may hold what is mirrored now
    ZavRiloShapeExtTopOperator::WriteInput(stream);
    ZavWriteInputs(stream, Inputs{ZavCast<ZavCellManifold>(element) != nullptr, element, elementBody, mirror,
                                  ZavRiloShapeInputs(*this)});
  }

  void Dump(ZavHoxOutput& output) override {
    ZavRiloShapeExtTopOperator::Dump(output);
    ZavDumpBanner(output, 29, "#     MirrorNavigator            ");
    const bool isManifold = ZavCast<ZavCellManifold>(element) != nullptr;
    // Indexed by dimension: 0 gives a vertex, 1 an edge, 2 a face. The test below for less than 3
    // keeps the index inside the table; a cell of higher dimension just gets no such line.
    static const char* const Kinds[] = {"a vertex", "an edge", "a face"};
    output << "\n";
    if (const auto* cell = ZavCast<ZavCell>(element); cell && cell->GetDimension() < 3)
      output << "  _CellToMirror is " << Kinds[cell->GetDimension()] << "\n";
    output << (isManifold ? "  _CellManifoldToMirror = " : "  _CellToMirror = ");
    element ? output << element->GetTag() : output << "NULL";
    output << "\n_JexMirror : " << mirror << "\n";
  }

 private:
  ZavWumBaseServices _OwnServices;  // for a plane that is none of the caller's
  std::unique_ptr<ZavRiloMirrorUtilities> _Sides;
  ZavListPtrZavBody _Bodies;  // that these look through
};

// The cast is unchecked. It relies on fronts being created with an Impl, as the creation functions
// below do.
Impl& ImplementationOf(const Front& front) {
  return static_cast<Impl&>(*front.RequireExtensible());
}

}  // namespace

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeMirrorNavigator;
}

// Shares its two fields with SetCellManifoldToMirror, so the later call of the two wins. Leaving
// out the body overwrites an earlier one with what is passed here.
void Front::SetCellToMirror(ZavCell* cell, ZavBody* body) {
  ImplementationOf(*this).element = cell;
  ImplementationOf(*this).elementBody = body;
}
void Front::SetCellManifoldToMirror(ZavCellManifold* manifold, ZavBody* body) {
  ImplementationOf(*this).element = manifold;
  ImplementationOf(*this).elementBody = body;
}
// The identifier isn't checked here; an unknown one makes GetPlane throw during the run. It also
// replaces the one that SetPlane stored.
void Front::SetMirror(int identifier) {
  ImplementationOf(*this).mirror = identifier;
}
ZavMathPlane Front::GetMirrorPlane() const {
  return ImplementationOf(*this).GetPlane();
}

// Null when nothing was found, but also when the image is a manifold; the other getter is the one
// to ask then.
ZavCell* Front::GetSymmetricCell() const {
  return ZavCast<ZavCell>(ImplementationOf(*this).image);
}
ZavCellManifold* Front::GetSymmetricCellManifold() const {
  return ZavCast<ZavCellManifold>(ImplementationOf(*this).image);
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body) {
  // Sets no plane. The caller has to supply services that define one and choose it with SetMirror
  // before the run.
  return ZavCreateRiloShape<Front, Impl>(0, factory, data, body);
}

// Passes a null front through, so a failed creation reaches the caller as null instead of being
// dereferenced.
static std::unique_ptr<Front> WithPlane(std::unique_ptr<Front> front, const ZavMathPlane& mirror) {
  if (front) ImplementationOf(*front).SetPlane(mirror);
  return front;
}
std::unique_ptr<Front> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, const ZavMathPlane& mirror) {
  return WithPlane(ZavCreateRiloShapeMirrorNavigatorOpe(factory, data, body), mirror);
}
std::unique_ptr<Front> ZavCreateRiloShapeMirrorNavigatorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body, ZavRiloInfra* infra,
                                                            const ZavMathPlane& mirror) {
  return WithPlane(ZavCreateRiloShape<Front, Impl>(0, factory, data, body, infra), mirror);
}

// --- Records ----------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavLoadRiloShapeMirrorNavigator(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    auto front = ZavCreateRiloShapeMirrorNavigatorOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return front;
    // Written straight into the implementation, because the recorded element may be of either kind
    // while each setter of the front takes just one.
    ImplementationOf(*front).element = inputs.element;
    ImplementationOf(*front).elementBody = inputs.body;
    front->SetMirror(inputs.mirror);
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeMirrorNavigator)

ZavMirrorImage Front::GetFindings() const {
  return {ImplementationOf(*this).image};
}

void ZavMirrorImage::Exchange(ZavOperatorRecord& record) {
  bool found = image != nullptr;
  // Lets a run that found nothing be recorded too: no object follows a false flag.
  record.Flag(found, "");
  if (found) record.Object(image);
}

void ZavMirrorImage::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 26, "#      MirrorNavigator      ");
  output << "\n";
  if (image)
    output << (ZavCast<ZavCellManifold>(image) ? "Symmetric cellManifold : " : "Symmetric cell : ") << image->GetTag()
           << "\n";
}

void ZavMirrorImage::DumpRecorded(ZavHoxOutput& output) const {
  if (image)
    output << (ZavCast<ZavCellManifold>(image) ? "Mirror CellManifold: " : "Mirror Cell: ") << image->GetTag() << "\n";
  output << "----------------------------\n";
}

// Compares identity, not geometry: an equal cell at another address doesn't match. Two nulls do
// match, so finding nothing again counts as the same outcome.
bool ZavMirrorImage::Matches(const ZavMirrorImage& recorded, ZavHoxOutput& output) const {
  if (image != recorded.image) output << "Another image was found than was recorded\n";
  return image == recorded.image;
}
