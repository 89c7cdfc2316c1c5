/*
 * Turns a method number into a cutter for one sweepable element. MakeCutter picks a routine, which
 * collects faces and edges around the element (its band, its two ends, the cells and edges where
 * it touches the rest of the volume) and hands them to the shared maker. The maker lets faces go
 * on, finishes the result and unites or mirrors the pieces. A null cutter means that the method
 * has nothing to offer for this element; TakeReason then gives the maker's explanation or a
 * general one.
 */
#include "CuttingMethods.h"

#include <numbers>

#include "TopologicalBasic.h"
#include "ZavJexTopoUtilities.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElementContext.h"

using Utilities = ZavRiloShapeUtilities;
using TopoUtilities = ZavJexTopoUtilities;

// The context must already hold a body, because it is dereferenced here. Concavity and adjacency
// are looked up on this volume, not on the partition.
CuttingMethods::CuttingMethods(ZavfynSweepableElementContext& elements, const ZavBody& partition, CutterMaker& maker)
    : _Elements(elements), _Volume(*elements.GetBody()), _Partition(partition), _Maker(maker) {}

// Methods count from 1, in the same order as the names in GetName, so a new case needs an entry
// there too. Methods 1 and 11 can both end in CutAlongFillets: 1 with concave contacts alone, 11
// with concave and convex ones. An unknown number gives null, just like a method that finds
// nothing.
ZavBody* CuttingMethods::MakeCutter(const Element& element, int method) {
  switch (method) {
    case 1:
      return ExtendRibbon(element);
    case 2:
      return ExtendNeighbours(element);
    case 3:
      return ExtendConvexNeighbours(element);
    case 4:
      return ExtendStartTarget(element);
    case 5:
      return ExtendStartTargetNeighbours(element);
    case 6:
      return CutAxially(element);
    case 7:
      return OffsetNeighbours(element);
    case 8:
      return OffsetRibbon(element);
    case 9:
      return CutFromDrawing(element);
    case 10:
      return CutInMeetingZone(element);
    case 11:
      return CutAlongFillets(element, false);
    case 12:
      return CutAtBorders(element);
    case 13:
      return ConnectStartTarget(element);
    default:
      return nullptr;
  }
}

std::string CuttingMethods::TakeReason() {
  const std::string reason = _Maker.TakeReason();
  // An empty reason means that the maker has recorded nothing, as when a method gave up before it
  // asked the maker for a cutter.
  return reason.empty() ? "there is nothing to cut along" : reason;
}

const char* CuttingMethods::GetName(int method) {
  constexpr const char* Names[] = {"RibbonExtrapol",
                                   "NeighbourExtrapol",
                                   "ConvexNeighbourExtrapol",
                                   "StartTargetExtrapol",
                                   "StartTargetNeighbourExtrapol",
                                   "AxialCutting",
                                   "NeighbourOffset",
                                   "RibbonOffset",
                                   "FromDrawing",
                                   "MeetingZone",
                                   "ConvexFilletTrack",
                                   "StartTargetBorder",
                                   "StartTargetConnection"};
  // The method has to lie between 1 and 13: method 1 reads entry 0 and method 13 entry 12.
  return Names[method - 1];
}

// --- Faces and edges of an element ------------------------------------------------------------------------------

CuttingMethods::Faces CuttingMethods::GetEnd(const Element& element, End end) const {
  return end == Start ? element.GetStartFaces() : element.GetTargetFaces();
}

// Without those where the band begins.
CuttingMethods::Edges CuttingMethods::GetOpenBorders(const Element& element, End end) const {
  Edges borders;
  TopoUtilities::GetBorderEdges(GetEnd(element, end), borders);
  return borders.Difference(element.GetLimitingEdges());
}

bool CuttingMethods::IsConcave(const ZavEdge* edge) const {
  return TopologicalBasic::GetGlobalSharpness(edge, &_Volume).GetConvexity() == -1;
}

// --- Longer walls -----------------------------------------------------------------------------------------------

ZavBody* CuttingMethods::ExtendRibbon(const Element& element) {
  if (element.IsBordedByFillet()) {
    // From 80 to 100 degrees. The slack narrows the range on both sides, so an angle of exactly 80
    // or 100 degrees does not count as upright.
    constexpr double Least = 4 * std::numbers::pi / 9, Most = 5 * std::numbers::pi / 9;
    const double angle = element.GetConcaveContactAngles().least, slack = ZavGetDefaultTolerance().GetEpsilonAngle();
    const bool isUpright = element.IsFloor() && angle > Least + slack && angle < Most - slack;
    // An upright floor also gets slices beside its cutters, at twice the fillet value: a value of
    // 3 puts them 6 away. A distance of 0 tells StandAlong to make none.
    return CutAlongFillets(element, true, isUpright ? 2 * element.GetBorderingFilletValue() : 0);
  }
  Edges beyond;
  Utilities::GetEdges(element.GetContactCells(), beyond);
  beyond.AppendIfAbsent(element.GetClosingEdges());
  const Faces band = element.GetRibbonFaces();
  return _Maker.CompleteBySymmetry(_Maker.Finish(_Maker.GoOn(band, beyond), band));
}

ZavBody* CuttingMethods::ExtendNeighbours(const Element& element) {
  const bool isRound = element.IsClosed() && !element.IsPlanar();
  const bool isSpared = GetWeekVersioning("AP_SmoothModel", 0, false) && element.IsPseudoSharp();
  // A closed band that is not planar skips the cut along its fillets and has its neighbours
  // extended instead. If it is spared, it is cut along the fillets like the others.
  if (element.IsBordedByFillet() && (!isRound || isSpared)) return CutAlongNeighbourFillets(element);
  if (isSpared) return nullptr;
  ZavBody* cutter = ExtendNeighboursOf(element);
  if (!cutter) return nullptr;
  // Images are looked at only once the element has a cutter of its own. One that yields nothing
  // enters the list as null, so Unite has to cope with null entries.
  for (const Element* image : GetMirroredElements(element)) cutter = _Maker.Unite({cutter, ExtendNeighboursOf(*image)});
  return cutter;
}

// The faces that the band meets at inner corners go on under it.
ZavBody* CuttingMethods::ExtendNeighboursOf(const Element& element) {
  const Faces band = element.GetRibbonFaces();
  Faces fillets, neighbours;
  Edges edges = element.GetConcaveContactEdges();
  Utilities::GetFaces(element.GetConcaveContactCells(), fillets);
  Utilities::GetAdjacentFaces(ZavListPtrZavCell(edges), &_Volume, neighbours);
  TopoUtilities::FindAdjacentFacesToFaces(fillets, &_Volume, neighbours);
  // The band lies beside its own contact edges and so turns up among the neighbours. It must go,
  // or it would be extended along with them.
  neighbours.Remove(band);
  if (neighbours.IsEmpty()) return nullptr;

  Edges borders;
  TopoUtilities::GetBorderEdges(neighbours, borders);
  const auto isFlat = [](const ZavFace* face) { return face->GetSurface()->IsPlane(); };
  // If the neighbours are all flat, they may go on from their whole border and not just from the
  // contact edges. A single curved neighbour rules this out.
  if (!edges.IsEmpty() && std::all_of(neighbours.begin(), neighbours.end(), isFlat) &&
      Utilities::HaveCommonElements(edges, borders))
    edges.AppendIfAbsent(borders);
  // Without sharp contact edges the neighbours were found across fillets alone. The cut then
  // starts where those fillets border an end of the element.
  if (edges.IsEmpty()) {
    Edges ofFillets;
    TopoUtilities::GetBorderEdges(fillets, ofFillets);
    for (const End end : {Start, Target}) {
      Edges ofEnd;
      TopoUtilities::GetBorderEdges(GetEnd(element, end), ofEnd);
      edges.AppendIfAbsent(ofFillets.Intersection(ofEnd));
    }
  }
  return _Maker.FinishAt(_Maker.GoOn(neighbours, edges), edges);
}

// What the symmetry of the volume makes of the element, and of these images again.
ZavListPtrZavfynSweepableElement CuttingMethods::GetMirroredElements(const Element& element) {
  ZavListPtrZavfynSweepableElement found{const_cast<Element*>(&element)};
  if (_Maker.GetMirrorPlanes().empty()) return {};
  const ZavRiloMirrorUtilities mirrors({const_cast<ZavBody*>(&_Volume)});
  // The list grows while it is walked, so images are mirrored in turn. With two planes at right
  // angles the element gives two images, the first of these gives the diagonal one, and further
  // mirroring finds only what is already there; three images remain.
  for (int i = 1; i <= found.Size(); ++i)
    for (const ZavMathPlane& plane : _Maker.GetMirrorPlanes()) {
      ZavListPtrZavCell images;
      Faces faces;
      if (!mirrors.MirrorCells(ZavListPtrZavCell(found[i]->GetAllFaces()), plane, images)) continue;
      Utilities::GetFaces(images, faces);
      // An image counts only if the context knows an element with those faces.
      if (Element* image = _Elements.GetElementWithFaces(faces)) found.AppendIfAbsent(image);
    }
  // The element itself was only the seed of the search.
  found.RemoveAt(1);
  return found;
}

ZavBody* CuttingMethods::ExtendConvexNeighbours(const Element& element) {
  Faces ends = element.GetStartFaces();
  ends.AppendIfAbsent(element.GetTargetFaces());
  // Only ends that meet the band at outer edges go on, but the result is finished against both
  // ends.
  return _Maker.Finish(_Maker.GoOn(GetConvexEnds(element), element.GetConvexContactEdges()), ends);
}

// Ends with inner corners of their own go on from there, unless that would cut an end itself.
ZavBody* CuttingMethods::ExtendStartTarget(const Element& element) {
  ZavListPtrZavBody cutters;
  for (const End end : {Start, Target}) {
    Edges corners;
    for (ZavEdge* edge : GetOpenBorders(element, end))
      if (IsConcave(edge)) corners.Append(edge);
    Faces faces;
    TopoUtilities::GetConnectedFaceHT(GetEnd(element, end), corners, faces);
    if (!faces.IsEmpty()) cutters.Append(_Maker.FinishAt(_Maker.GoOn(faces, corners), corners));
  }
  return _Maker.CompleteBySymmetry(_Maker.Unite(cutters));
}

ZavBody* CuttingMethods::ExtendStartTargetNeighbours(const Element& element) {
  // The ends are united first, so that the symmetry is completed once for the joined cutter.
  return _Maker.CompleteBySymmetry(
      _Maker.Unite({ExtendNeighboursOfEnd(element, Start), ExtendNeighboursOfEnd(element, Target)}));
}

// Walls that stand on an end at inner corners go on below it.
ZavBody* CuttingMethods::ExtendNeighboursOfEnd(const Element& element, End end) {
  const Faces faces = GetEnd(element, end);
  Faces walls;
  for (ZavEdge* edge : GetOpenBorders(element, end))
    if (IsConcave(edge)) Utilities::GetAdjacentFaces(edge, &_Volume, walls);
  // A wall can meet the end at several edges, and faces of the end lie beside those edges too.
  // Both the repeats and the end's own faces have to go before the walls are extended.
  walls.RemoveDuplicates();
  walls.Remove(faces);
  if (!walls.IsEmpty()) {
    Edges borders;
    Faces from;
    TopoUtilities::GetBorderEdges(walls, borders);
    TopoUtilities::GetConnectedFaceHT(faces, borders, from);
    return _Maker.Finish(_Maker.GoOn(walls, borders), from);
  }
  // No wall stands on the end at a sharp inner corner, so the cut stands on the end along its
  // concave fillets, if it has any.
  const Faces fillets = end == Start ? element.GetStartConcaveFilletFaces() : element.GetTargetConcaveFilletFaces();
  Edges rims;
  Utilities::GetCommonEdges(faces, fillets, rims);
  return StandAlong(element, rims, faces);
}
