/*
 * Turns kernel shapes into bodies and tells a journal how the cells of a result descend from those
 * of its inputs. Shapes from outside go through Enter, which puts them in order, remembers what
 * became of their parts and has ZavBodyMaker make the body; results of operations go through
 * ZavReportResult, which may run a Reporter at the end. Both carry a KernelResult along, whose
 * history grows with its shape as steps are joined by Then.
 */
#include "ZavBodyKernel.h"

#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <algorithm>
#include <map>

#include "Cells.h"
#include "EnclosureKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "FileFaultsKernel.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OwnErrors.h"
#include "PlacementKernel.h"
#include "SewKernel.h"
#include "SimpleFormsKernel.h"
#include "UprightBallsKernel.h"
#include "WaysTaken.h"
#include "WellFormedKernel.h"
#include "ZavCellKernel.h"
#include "ZavEdgeChain.h"
#include "ZavEdgeTraces.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavWholeShape.h"

const TopoDS_Shape& ZavShapeOf(const ZavBody& body) {
  return body.GetKernel().shape;
}
TopoDS_Shape ZavWholeShapeOf(const ZavBody& body) {
  return ZavWholeShape(body).GetShape();
}
const TopoDS_Shape& ZavShapeOf(const ZavCell& cell) {
  return cell.GetKernel().shape;
}

TopoDS_Face ZavFaceOf(const ZavFace& face) {
  const TopoDS_Shape& shape = face.ZavCell::GetKernel().shape;
  return shape.IsNull() ? TopoDS_Face() : TopoDS::Face(shape);
}

// Gives the face as the body uses it: the explorer passes orientations down, while IsSame compares
// without them. Takes the first use when there are two, and throws when the body does not have the
// face.
TopoDS_Face ZavFaceOf(const ZavFace& face, const ZavBody& body) {
  const TopoDS_Face forward = ZavFaceOf(face);
  for (TopExp_Explorer each(ZavShapeOf(body), TopAbs_FACE); each.More(); each.Next())
    if (each.Current().IsSame(forward)) return TopoDS::Face(each.Current());
  ZAV_THROW(InvalidInputData);
}

TopoDS_Edge ZavEdgeOf(const ZavEdge& edge) {
  const TopoDS_Shape& shape = edge.ZavCell::GetKernel().shape;
  return shape.IsNull() ? TopoDS_Edge() : TopoDS::Edge(shape);
}

// A forward face has its normal pointing out of the material, hence -1; internal and external both
// give 2.
short ZavSideOf(TopAbs_Orientation orientation) {
  return orientation == TopAbs_FORWARD ? -1 : orientation == TopAbs_REVERSED ? 1 : 2;
}

ZavCell* ZavCellOf(ZavGeoFactory& factory, const TopoDS_Shape& subShape) {
  return factory.GetKernel().CellOf(subShape);
}

namespace {

// What a shape from outside still lacks. Faces and edges that have a cell already are in order, so a walk costs what is
// new.
struct Flaws {
  bool location = false, closed = false, turned = false, loose = false;

  // The iterators pass nothing down, so each level shows its own location. That is checked before
  // the early return, so a known face that was moved is still noticed. The shape must not be null.
  void Search(const ZavGeoFactory::Kernel& factory, const TopoDS_Shape& shape) {
    turned |= shape.ShapeType() <= TopAbs_SOLID && shape.Orientation() == TopAbs_REVERSED;
    location |= !shape.Location().IsIdentity();
    const bool isFace = shape.ShapeType() == TopAbs_FACE, isEdge = shape.ShapeType() == TopAbs_EDGE;
    if ((isFace || isEdge) && factory.cells.contains(shape.TShape().get())) return;
    closed = closed || (isFace && HasSeam(shape)) || (isEdge && IsClosed(TopoDS::Edge(shape)));
    const bool hasBorders = isFace || shape.ShapeType() == TopAbs_WIRE;
    for (TopoDS_Iterator each(shape, false, false); each.More(); each.Next()) {
      loose = loose || (hasBorders && ZavSideOf(each.Value().Orientation()) == 2);
      Search(factory, each.Value());
    }
  }

 private:
  static bool HasSeam(const TopoDS_Shape& face) {
    // After sorting by address, an edge that the face uses twice stands beside itself.
    std::vector<const TopoDS_TShape*> edges;
    for (TopoDS_Iterator wire(face, false, false); wire.More(); wire.Next())
      for (TopoDS_Iterator edge(wire.Value(), false, false); edge.More(); edge.Next())
        edges.push_back(edge.Value().TShape().get());
    std::sort(edges.begin(), edges.end());
    return std::adjacent_find(edges.begin(), edges.end()) != edges.end();
  }

  // A degenerated edge, like the one at the pole of a ball, also begins and ends at one vertex,
  // but is a mere point in space.
  static bool IsClosed(const TopoDS_Edge& edge) {
    const TopoDS_Vertex first = TopExp::FirstVertex(edge);
    return !first.IsNull() && first.IsSame(TopExp::LastVertex(edge)) && !BRep_Tool::Degenerated(edge);
  }
};

// Flaws are looked for once, on the shape as it came, and each step works on what the one before
// left. Turning shells comes first and adds nothing to the history, unlike the steps joined by
// Then. A shape without flaws passes unchanged.
void Normalise(const ZavGeoFactory& factory, KernelResult& result, bool isFromOutside) {
  Flaws flaws;
  flaws.Search(factory.GetKernel(), result.shape);
  if (flaws.turned) result.shape = WithTurnedShells(result.shape);
  if (flaws.location || flaws.closed) result.Then(WithoutLocations(result.shape));  // which readies turned outlines
  if (flaws.loose) result.Then(WithoutLooseEdges(result.shape));
  if (flaws.closed && isFromOutside) result.Then(WithSeamsMet(result.shape));
  if (flaws.closed) result.Then(isFromOutside ? ToNormalFormSoundly(result.shape) : ToNormalForm(result.shape));
}

// So that callers find the cells of faces that they picked on their own shape, and their flat faces in what leaves.
void RememberGiven(ZavGeoFactory::Kernel& factory, const TopoDS_Shape& given, BRepTools_History& history) {
  // settled leads from a given part to what it became, given leads back from a new face to the
  // flat one it was. The way back is kept for a single image only, so a face cut in two does not
  // get one.
  TopTools_IndexedMapOfShape parts;
  if (!given.IsNull()) TopExp::MapShapes(given, parts);
  for (int i = 1; i <= parts.Extent(); ++i) {
    // Wires, shells and compounds are passed over, as the history does not keep track of them.
    if (!BRepTools_History::IsSupportedType(parts(i))) continue;
    const TopTools_ListOfShape& images = history.Modified(parts(i));
    if (!images.IsEmpty())
      factory.settled.Bind(parts(i), images);
    else if (!history.IsRemoved(parts(i)))
      factory.settled.UnBind(parts(i));  // another body that was made with it has it in another form
    if (images.Extent() == 1 && parts(i).ShapeType() == TopAbs_FACE && IsFlat(TopoDS::Face(parts(i))))
      factory.given.Bind(images.First(), parts(i));
  }
}

}  // namespace

// Turns a kernel shape in normal form into a body with its domains.
class ZavBodyMaker {
 public:
  // The order matters: domains need the sorted cells, TakeCells reads the shape, and completed is
  // set last because adding domains clears it. The shape is kept as it came, not built again from
  // the domains. A null shape gives a body without domains.
  static ZavBody* Make(ZavGeoFactory& factory, const TopoDS_Shape& shape, const std::string& name) {
    ZavBodyMaker maker{factory};
    maker._Body = factory.CreateBody(name);
    if (!shape.IsNull()) maker.Sort(shape);
    maker.AddDomains();
    maker._Body->GetKernel().shape = shape;
    maker._Body->TakeCells();
    maker._Body->GetKernel().completed = true;
    return maker._Body;
  }

 private:
  // Parallel lists, but the cells count from 1 and the orientations from 0.
  struct Parts {
    ZavListPtrZavCell cells;
    std::vector<short> orientations;
  };

  explicit ZavBodyMaker(ZavGeoFactory& factory) : _Factory(factory) {}

  // The cells that no other cell of the shape holds, by dimension.
  void Sort(const TopoDS_Shape& shape) {
    // Stops at the first cell on the way down, so a solid is listed without its faces. Orientation
    // comes accumulated from above; a forward face gives -1, its side, while a forward edge gives
    // 1.
    if (ZavCell* cell = ZavCellOf(_Factory, shape)) {
      Parts& parts = _Parts[cell->GetDimension()];
      parts.cells.Append(cell);
      parts.orientations.push_back(cell->GetDimension() == 2                ? ZavSideOf(shape.Orientation())
                                   : shape.Orientation() == TopAbs_REVERSED ? -1
                                                                            : 1);
      return;
    }
    // An edge without a cell is dropped with its vertices, which would otherwise turn up as points
    // of their own.
    if (shape.ShapeType() == TopAbs_EDGE) return;
    for (TopoDS_Iterator each(shape); each.More(); each.Next()) Sort(each.Value());
  }

  // Each connected set makes one domain, volumes first. Two solids with a common face share a
  // lump, two that touch only at an edge get one each, and so does each free vertex.
  void AddDomains() {
    for (int dimension = 3; dimension >= 0; --dimension) {
      const Parts& parts = _Parts[dimension];
      for (const std::vector<int>& set : ZavBody::ConnectedSets(parts.cells)) {
        ZavDomain* domain = _Body->CreateDomain(dimension);
        if (dimension == 1) {
          ZavListPtrZavEdge edges;
          for (const int i : set) edges.Append(static_cast<ZavEdge*>(parts.cells[i + 1]));
          // The chain is told how the shape uses the first edge; the order of the edges and their
          // orientations in the wire are then taken from the chain.
          const ZavEdgeChain chain(edges, parts.orientations[set.front()]);
          for (int i = 1; i <= edges.Size(); ++i) domain->AddCell(chain.GetEdges()[i], chain.GetOrientation(i));
          continue;
        }
        for (const int i : set) domain->AddCell(parts.cells[i + 1], parts.orientations[i]);
      }
    }
  }

  ZavGeoFactory& _Factory;
  ZavBody* _Body = nullptr;
  Parts _Parts[4];
};

static ZavBody* Enter(ZavGeoFactory& factory, const TopoDS_Shape& given, KernelResult& ordered,
                      const std::string& name) {
  if (!given.IsNull()) {
    Normalise(factory, ordered, true);
    // Faces that have a cell are left out, so WithExactSweeps is asked about new ones only. This
    // has to be settled before Make, which gives the new faces their cells.
    std::vector<TopoDS_Face> fresh = FacesIn(ordered.shape);
    std::erase_if(fresh,
                  [&](const TopoDS_Face& face) { return factory.GetKernel().cells.contains(face.TShape().get()); });
    ordered.Then(WithExactSweeps(ordered.shape, fresh));
    ordered.Then(WithUprightBalls(ordered.shape));
  }
  RememberGiven(factory.GetKernel(), given, *ordered.history);
  return ZavBodyMaker::Make(factory, ordered.shape, name);
}

ZavBody* ZavBodyOf(ZavGeoFactory& factory, const TopoDS_Shape& shape, const std::string& name) {
  return WithOwnErrors([&] {
    const auto isKnown = [&](const TopoDS_Shape& part) {
      return factory.GetKernel().cells.contains(part.TShape().get());
    };
    const char* const flaw = shape.IsNull() ? nullptr : FindFlaw(shape, isKnown);
    if (flaw) throw KernelFailure(flaw);
    if (!shape.IsNull()) RefuseFacesApart(shape);
    KnownForms& forms = factory.GetKernel().forms;
    // Starts from what forms has for this shape. The outcome is remembered only after the body was
    // made, so a failure on the way leaves no entry.
    KernelResult ordered = forms.Recall(shape);
    ZavBody* const body = Enter(factory, shape, ordered, name);
    forms.Remember(shape, ordered);
    return body;
  });
}

ZavBody* ZavSolidBodyOf(ZavGeoFactory& factory, const TopoDS_Shape& read, const std::string& name) {
  return WithOwnErrors([&] {
    // Enter gets the shape as read beside the solid, so parts picked on it are found through the
    // steps made here, too.
    KernelResult solid = SolidFrom(read);
    solid.Then(WithoutFlatSplines(solid.shape));
    return Enter(factory, read, solid, name);
  });
}

namespace {

// Compares the cells of a result with those of the inputs and tells the journal what the kernel's history knows about
// the difference.
class Reporter {
 public:
  // Sorts cells by marks: those of the result become _New, those that an input has as well turn to
  // _Kept, and the rest of the inputs to _Gone. The result has to be marked first. A cell that two
  // inputs share is entered once in _GoneCells, since its mark shows that it was met. Volumes are
  // left out.
  Reporter(ZavGeoFactory& factory, BRepTools_History& history, const ZavListPtrZavBody& inputs, const ZavBody& result)
      : _Factory(factory.GetKernel()), _History(history), _Bodies(inputs), _Result(result) {
    const auto visit = [](const ZavBody* body, auto take) {
      for (int dimension = 2; dimension >= 0; --dimension)
        for (ZavCell* cell : body->GetKernel().cells[dimension]) take(cell, cell->GetKernel().mark);
    };
    visit(&result, [&](ZavCell*, unsigned long& mark) { mark = _New; });
    for (const ZavBody* input : inputs)
      visit(input, [&](ZavCell* cell, unsigned long& mark) {
        if (history.HasGenerated()) _Inputs.push_back(cell);
        if (mark == _New) mark = _Kept;
        if (mark == _Kept || mark == _Gone) return;
        mark = _Gone;
        _GoneCells.push_back(cell);
      });
    visit(&result, [&](ZavCell* cell, unsigned long& mark) {
      if (mark == _New) _NewCells.push_back(cell);
    });
  }

  void Report(ZavHoxJournalList& journal) {
    ZavHoxJournalList::Images images;
    std::unordered_map<const ZavCell*, ZavListPtrZavGeometry> parents;
    for (ZavCell* cell : _GoneCells) {
      const size_t before = images.size();
      for (const TopoDS_Shape& image : _History.Modified(cell->GetKernel().shape)) AddImage(images, cell, image);
      // The kernel joins histories in the order of addresses.
      std::sort(images.begin() + before, images.end(),
                [](const auto& one, const auto& other) { return one.second->GetTag() < other.second->GetTag(); });
      // A body of another factory has the same shapes under other cells.
      if (images.size() == before) AddImage(images, cell, cell->GetKernel().shape);
      // The null tells the journal that nothing in the result came from this cell.
      if (images.size() == before) images.emplace_back(cell, nullptr);
    }
    PairPieces(images);
    for (ZavCell* cell : _Inputs)
      for (const TopoDS_Shape& made : _History.Generated(cell->GetKernel().shape))
        if (const ZavCell* child = Find(made)) parents[child].Append(cell);
    // What is an image of something is _Kept from here on, so neither the tracing nor the
    // creations below take it up. Tracing may add images, hence the second call.
    Keep(images);
    std::vector<ZavCell*> edges;
    for (ZavCell* cell : _NewCells)
      if (cell->GetDimension() == 1 && cell->GetKernel().mark == _New && ComesFromFaces(parents[cell]))
        edges.push_back(cell);
    ZavTraceEdges(_Bodies, _Result, edges, images);
    Keep(images);
    journal.ReportImages(images);
    for (ZavCell* cell : _NewCells)
      if (cell->GetKernel().mark == _New) journal.ReportCreation({cell}, parents[cell]);
  }

 private:
  // Halves of a round face that were joined and divided anew came from each other: each is the nearest one.
  static void PairPieces(ZavHoxJournalList::Images& images) {
    // Faces fall into one group only if their pieces are listed in the same order, which the
    // sorting by tag in Report brings about. Two halves that both became P and Q give four pairs;
    // afterwards the first half keeps the nearer one and the second the other.
    std::map<std::vector<ZavGeometry*>, std::vector<ZavFace*>> groups;  // what became the same faces
    for (auto first = images.begin(), last = first; first != images.end(); first = last) {
      std::vector<ZavGeometry*> pieces;
      for (; last != images.end() && last->first == first->first; ++last) pieces.push_back(last->second);
      ZavFace* face = pieces.size() > 1 ? static_cast<ZavCell*>(first->first)->GetAsFace() : nullptr;
      if (face && !face->GetSurface()->IsPlane()) groups[pieces].push_back(face);
    }
    for (auto& [pieces, faces] : groups) {
      if (pieces.size() != faces.size()) continue;
      std::vector<ZavGeometry*> left = pieces;
      for (ZavFace* face : faces) {
        const ZavMathPoint middle = face->GetInnerPoint();
        const auto distance = [&](ZavGeometry* piece) {
          return static_cast<ZavCell*>(piece)->GetAsFace()->GetInnerPoint().SquareDistanceTo(middle);
        };
        const auto nearest = std::ranges::min_element(left, {}, distance);
        // Has to come before left.erase, as it still reads through nearest.
        std::erase_if(images, [&](const auto& each) { return each.first == face && each.second != *nearest; });
        left.erase(nearest);
      }
    }
  }
  void Keep(const ZavHoxJournalList::Images& images) const {
    for (const auto& image : images)
      if (image.second) static_cast<ZavCell*>(image.second)->GetKernel().mark = _Kept;
  }
  // Or from nothing that is known.
  static bool ComesFromFaces(const ZavListPtrZavGeometry& parents) {
    return std::ranges::all_of(
        parents, [](const ZavGeometry* parent) { return static_cast<const ZavCell*>(parent)->GetDimension() == 2; });
  }
  // Null unless the result holds it.
  ZavCell* Find(const TopoDS_Shape& shape) const {
    // Looked up without location or orientation. The factory also has cells of other bodies, so
    // the mark decides whether the result holds this one.
    const auto found = _Factory.cells.find(shape.TShape().get());
    if (found == _Factory.cells.end()) return nullptr;
    const unsigned long mark = found->second->GetKernel().mark;
    return mark == _New || mark == _Kept ? found->second : nullptr;
  }

  void AddImage(ZavHoxJournalList::Images& images, ZavCell* cell, const TopoDS_Shape& shape) const {
    if (ZavCell* image = Find(shape)) images.emplace_back(cell, image);
  }

  ZavGeoFactory::Kernel& _Factory;
  BRepTools_History& _History;
  const ZavListPtrZavBody& _Bodies;
  const ZavBody& _Result;
  // Fresh numbers, so marks left by earlier walks need no clearing. They are drawn from _Factory,
  // which must stay declared above them.
  const unsigned long _New = _Factory.NextMark(), _Kept = _Factory.NextMark(), _Gone = _Factory.NextMark();
  std::vector<ZavCell*> _GoneCells, _NewCells, _Inputs;
};

}  // namespace

ZavBody* ZavReportResult(ZavGeoFactory& factory, const KernelResult& result, const ZavListPtrZavBody& inputs,
                         ZavHoxJournalList* journal, const std::string& name) {
  for (const ZavBody* input : inputs) CarryWays(ZavShapeOf(*input), result.shape);
  // Has a history of its own that takes in the given one, so the caller's result stays as it is.
  KernelResult complete{result.shape};
  complete.history->Merge(result.history);
  if (!complete.shape.IsNull()) Normalise(factory, complete, false);
  ZavBody* body = ZavBodyMaker::Make(factory, complete.shape, name);
  // Runs after Make, as it compares the cells of the finished body; without a journal nothing is
  // compared.
  if (journal) Reporter(factory, *complete.history, inputs, *body).Report(*journal);
  return body;
}
