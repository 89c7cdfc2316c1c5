#pragma once
// The bridge between bodies and the kernel: the one place where kernel shapes become cells and kernel histories
// journals.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <unordered_map>

#include "ResultKernel.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"

// Which cells of the next dimension lie around a cell: `around` from begin[place] to begin[place + 1].
struct ZavBody::Neighbourhood {
  std::vector<int> begin;
  std::vector<ZavCell*> around;
};

struct ZavBody::Kernel {
  int PlaceOf(const ZavCell& cell);  // among its cells, -1 when it lacks this one

  TopoDS_Shape shape;
  bool completed = false, discarded = false;
  std::vector<ZavCell*> cells[4];                  // by dimension
  unsigned long taken = 0;                         // the mark of the walk that gathered them
  std::unique_ptr<Neighbourhood> neighbourhood;    // made by the first question
  std::unordered_map<const ZavCell*, int> places;  // once other bodies have taken some of the cells
};

const TopoDS_Shape& ZavShapeOf(const ZavBody& body);  // to go on with: it shares its cells with the body
// The same solid to write or hand on: the halves in which bodies hold round faces are whole again. Flat faces that no
// edit has touched are those of the shape that the body came from. `ZavWholeShape` knows what became of all others.
TopoDS_Shape ZavWholeShapeOf(const ZavBody& body);
const TopoDS_Shape& ZavShapeOf(const ZavCell& cell);  // as the kernel holds it, forward
TopoDS_Shape ZavShapeOf(const ZavDomain& domain);     // made of its cells
TopoDS_Face ZavFaceOf(const ZavFace& face);           // forward, too: its normal may point into the material
// The face as this body has it: the kernel's normals leave the material. Throws when the body lacks it.
TopoDS_Face ZavFaceOf(const ZavFace& face, const ZavBody& body);
TopoDS_Edge ZavEdgeOf(const ZavEdge& edge);

// How a shell uses a face that the kernel holds with this orientation: the kernel's forward normals leave the material.
short ZavSideOf(TopAbs_Orientation orientation);

// The cell that stands for a kernel sub-shape in this factory, made when it is new. Null for degenerate edges.
ZavCell* ZavCellOf(ZavGeoFactory& factory, const TopoDS_Shape& subShape);

// A completed body on a kernel shape: brought into normal form, every sub-shape interned. Sub-shapes that another body
// of the factory holds already give the same cells.
ZavBody* ZavBodyOf(ZavGeoFactory& factory, const TopoDS_Shape& shape, const std::string& name = "Unknown");

// The same for what a file held: the solid out of a compound, closed shells made solids, material on the inner side,
// tolerances that fit the geometry. Whatever it held, the answer is a sound body, or a ZavError that tells what is
// wrong.
ZavBody* ZavSolidBodyOf(ZavGeoFactory& factory, const TopoDS_Shape& read, const std::string& name = "Unknown");

// The same for the outcome of a kernel operation, and what it made of the inputs' cells written into the journal (which
// may be null): faces, edges and vertices that are no longer there or new are named, kept ones are not.
ZavBody* ZavReportResult(ZavGeoFactory& factory, const KernelResult& result, const ZavListPtrZavBody& inputs,
                         ZavHoxJournalList* journal, const std::string& name = "Unknown");
