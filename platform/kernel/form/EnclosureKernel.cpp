/*
 * Sorts, turns and checks the shells that bound a solid, and throws a KernelFailure with the
 * offending shapes where it cannot mend them. Seams carries the first half: it counts how often
 * and in which direction the faces use each edge, and from this tells gaps, twists and separate
 * pieces. The later half works with signed volumes, which mean something only once the faces of a
 * shell agree on their side. So WithClosedShells belongs before WithHollowsTurned, and that before
 * RefuseShellsAstray, which tells hollows from the skin by sign alone. Functions that mend give
 * back the shape they were given if nothing had to change.
 */
#include "EnclosureKernel.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <Bnd_Box.hxx>
#include <ShapeFix_Shell.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Solid.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SolidLocator.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

// How the faces of a shell meet. An explorer would take several times as long.
class Seams {
 public:
  explicit Seams(const TopoDS_Shape& shell) {
    for (const TopoDS_Shape& face : EachPart(shell)) {
      // Orientations above reversed are internal and external: such faces bound no room and get no
      // number.
      if (face.Orientation() > TopAbs_REVERSED) continue;
      const int number = static_cast<int>(_Pieces.size());
      _Pieces.push_back(number);
      for (const TopoDS_Shape& wire : EachPart(face))
        for (const TopoDS_Shape& edge : EachPart(wire)) Add(edge, number);
    }
    // Joining waits until all faces are counted, as an edge with two uses may still get a third.
    for (const Edge& edge : _Edges)  // two solids that only touch there are still two
      if (edge.uses == 2) _Pieces[PieceOf(edge.faces[0])] = PieceOf(edge.faces[1]);
  }

  // An edge at which the shell is open; null when there is none.
  TopoDS_Shape FindOpen() const {
    // An odd count leaves one side without a partner: 1 at a free border, 3 where an extra face
    // ends on a closed seam.
    return Find([](const Edge& edge) { return edge.uses % 2 != 0; });
  }
  // One along which faces look to different sides.
  TopoDS_Shape FindTwisted() const {
    // Neighbours that agree run through their edge in opposite directions, 1 - 1 = 0. If both run
    // forward, the balance is 2.
    return Find([](const Edge& edge) { return edge.balance != 0; });
  }
  int CountPieces() const {
    int count = 0;
    // Only the face that stands for a piece points to itself, so this needs no walk along the
    // links.
    for (size_t i = 0; i < _Pieces.size(); i++) count += _Pieces[i] == static_cast<int>(i);
    return count;
  }
  // For each face that borders something, in their order, the number of one that stands for its piece.
  std::vector<int> FindPieces() {
    std::vector<int> pieces;
    for (size_t i = 0; i < _Pieces.size(); i++) pieces.push_back(PieceOf(static_cast<int>(i)));
    return pieces;
  }

 private:
  // Only the first two faces are kept, as pieces are joined just at edges with exactly two uses.
  // Both are the same face where it closes on itself.
  struct Edge {
    TopoDS_Shape shape;
    std::array<int, 2> faces;
    int uses = 0, balance = 0;
  };
  struct Place {  // the same edge at two places is two
    // The hash leaves out the location, so copies of an edge at different places share a bucket,
    // and IsSame tells them apart. Neither looks at the orientation, so both uses of a seam find
    // one entry.
    size_t operator()(const TopoDS_Shape& shape) const { return std::hash<const void*>()(shape.TShape().get()); }
    bool operator()(const TopoDS_Shape& one, const TopoDS_Shape& other) const { return one.IsSame(other); }
  };

  void Add(const TopoDS_Shape& edge, int face) {
    // A degenerated edge, as at the tip of a cone, has no neighbour across it and would pass for a
    // gap.
    if (edge.Orientation() > TopAbs_REVERSED || BRep_Tool::Degenerated(TopoDS::Edge(edge))) return;
    // The number is that of the next free entry; for a known edge the map keeps the old one.
    const auto [place, isNew] = _Numbers.try_emplace(edge, _Edges.size());
    if (isNew) _Edges.push_back({edge, {}});
    Edge& known = _Edges[place->second];
    if (known.uses < 2) known.faces[known.uses] = face;
    known.uses++;
    known.balance += edge.Orientation() == TopAbs_FORWARD ? 1 : -1;
  }
  // Shortens the links while it follows them: with 0 to 1 to 2, asking for 0 links it straight to
  // 2. Joining may only relink the face found here, or part of a piece would be cut off.
  int PieceOf(int face) {
    while (_Pieces[face] != face) face = _Pieces[face] = _Pieces[_Pieces[face]];
    return face;
  }
  template <class Condition>
  TopoDS_Shape Find(const Condition& condition) const {
    // The first in order of entry, so the same shell reports the same edge each time.
    const auto found = std::ranges::find_if(_Edges, condition);
    return found == _Edges.end() ? TopoDS_Shape() : found->shape;
  }

  std::unordered_map<TopoDS_Shape, size_t, Place, Place> _Numbers;  // walked through, it would give any order
  std::vector<Edge> _Edges;
  std::vector<int> _Pieces;  // by face: another one that it hangs together with
};

// The repair cannot succeed on a surface with only one side, such as a Moebius strip, so its
// result is counted anew.
TopoDS_Shape WithFacesTurned(const TopoDS_Shape& shell) {
  ShapeFix_Shell repair;
  repair.FixFaceOrientation(TopoDS::Shell(shell));
  if (const TopoDS_Shape edge = Seams(repair.Shell()).FindTwisted(); !edge.IsNull())
    throw KernelFailure("the faces of the solid look to different sides", {edge});
  return repair.Shell();
}

// The corners that reach farthest, along each axis.
std::array<gp_Pnt, 6> FarCorners(const TopoDS_Shape& shell) {
  // The shell needs at least one corner, since the first one fills all six places. Places 0 and 1
  // hold the lowest and highest along X, 2 and 3 along Y, 4 and 5 along Z.
  const TopTools_IndexedMapOfShape corners = CellsIn(shell, TopAbs_VERTEX);
  std::array<gp_Pnt, 6> far;
  far.fill(BRep_Tool::Pnt(TopoDS::Vertex(corners(1))));
  for (int i = 2; i <= corners.Extent(); i++) {
    const gp_Pnt point = BRep_Tool::Pnt(TopoDS::Vertex(corners(i)));
    for (int axis = 0; axis < 3; axis++) {
      if (point.Coord(axis + 1) < far[2 * axis].Coord(axis + 1)) far[2 * axis] = point;
      if (point.Coord(axis + 1) > far[2 * axis + 1].Coord(axis + 1)) far[2 * axis + 1] = point;
    }
  }
  return far;
}

// Shells that surround hollows: one may reach into the other, or lie in it.
bool HaveCommonRoom(const TopoDS_Shape& hollow, const TopoDS_Shape& other) {
  if (BoxOf(hollow).IsOut(BoxOf(other))) return false;
  // Past this line the shells do not touch, so one lies wholly inside the other or wholly outside,
  // and a single corner decides.
  if (BRepExtrema_DistShapeShape(hollow, other).Value() < LengthTolerance) return true;
  const auto isWithin = [](const TopoDS_Shape& inner, const TopoDS_Shape& outer) {
    TopoDS_Solid room;
    BRep_Builder().MakeSolid(room);
    // The faces around a hollow look into it. Reversed, they bound the hollow as if it were solid,
    // and a negative answer of the locator means inside.
    BRep_Builder().Add(room, outer.Reversed());
    return SolidLocator(room).Locate(FarCorners(inner).front()) < 0;
  };
  return isWithin(hollow, other) || isWithin(other, hollow);
}

}  // namespace

// Faces that meet only in a corner, or along an edge with four uses, count as apart here.
void RefuseFacesApart(const TopoDS_Shape& shape) {
  for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next())
    for (const TopoDS_Shape& shell : EachPart(solid.Current()))
      if (Seams(shell).CountPieces() > 1) throw KernelFailure("the faces of the solid do not hang together", {shell});
}

// Each face once, as it shows its side in the whole.
static TopoDS_Shell ShellOfAll(const TopoDS_Shape& shape) {
  TopoDS_Shell all;
  BRep_Builder().MakeShell(all);
  // The map ignores orientation: of a face that occurs twice, the one met first stays, with its
  // side.
  TopTools_MapOfShape known;
  for (const TopoDS_Face& face : EachFace(shape))
    if (face.Orientation() <= TopAbs_REVERSED && known.Add(face)) BRep_Builder().Add(all, face);
  return all;
}

bool IsOpen(const TopoDS_Shape& shape) {
  return !Seams(ShellOfAll(shape)).FindOpen().IsNull();
}

// A shell for all faces that hang together.
static TopoDS_Shape WithShellsSorted(const TopoDS_Shape& shape) {
  const BRep_Builder builder;
  const TopoDS_Shell all = ShellOfAll(shape);
  Seams seams(all);
  if (const TopoDS_Shape edge = seams.FindOpen(); !edge.IsNull()) throw KernelFailure("the solid is open", {edge});
  std::map<int, TopoDS_Shell> shells;
  // Runs in step with the numbers from FindPieces. That holds because ShellOfAll leaves out just
  // the faces that Seams would skip.
  TopoDS_Iterator face(all);
  for (const int piece : seams.FindPieces()) {
    const auto [shell, isNew] = shells.try_emplace(piece);
    if (isNew) builder.MakeShell(shell->second), shell->second.Closed(true);
    builder.Add(shell->second, face.Value());
    face.Next();
  }
  TopoDS_Solid sorted;
  builder.MakeSolid(sorted);
  for (const auto& [piece, shell] : shells) builder.Add(sorted, shell);
  return sorted;
}

TopoDS_Shape WithClosedShells(const TopoDS_Shape& given) {
  bool isSorted = given.ShapeType() == TopAbs_SOLID;
  // A solid stays as it is only if each child is a shell, in one piece and without gaps; otherwise
  // all its faces are dealt out anew.
  for (TopoDS_Iterator shell(given); shell.More() && isSorted; shell.Next()) {
    const Seams seams(shell.Value());
    isSorted = shell.Value().ShapeType() == TopAbs_SHELL && seams.CountPieces() == 1 && seams.FindOpen().IsNull();
  }
  const TopoDS_Shape solid = isSorted ? given : WithShellsSorted(given);
  // An empty solid counts as sorted above, and sorting a shape without faces gives an empty one,
  // so both end here.
  if (solid.NbChildren() == 0) throw KernelFailure("the solid has no faces", {given});
  TopoDS_Shape closed = solid.EmptyCopied();
  bool isSame = true;
  for (const TopoDS_Shape& shell : EachPart(solid)) {
    const bool isTwisted = !Seams(shell).FindTwisted().IsNull();
    BRep_Builder().Add(closed, isTwisted ? WithFacesTurned(shell) : shell);
    isSame &= !isTwisted;
  }
  return isSame ? solid : closed;
}

// Takes the shell with the largest signed volume for the skin and turns those inside it that count
// as solid. With volumes 1000 and 8, the second becomes -8 if it lies within. A positive shell
// outside is left alone, for RefuseShellsAstray to refuse.
TopoDS_Shape WithHollowsTurned(const TopoDS_Shape& solid) {
  if (solid.NbChildren() < 2) return solid;
  std::vector<std::pair<double, TopoDS_Shape>> shells;
  for (const TopoDS_Shape& shell : EachPart(solid)) shells.emplace_back(MeasureVolume(shell).amount, shell);
  const auto bySize = [](const auto& one, const auto& other) { return one.first < other.first; };
  const auto skin = std::ranges::max_element(shells, bySize);
  TopoDS_Shape room = solid.EmptyCopied(), turned = solid.EmptyCopied();
  BRep_Builder().Add(room, skin->second);
  SolidLocator locator(room);
  bool isSame = true;
  for (auto shell = shells.begin(); shell != shells.end(); ++shell) {
    // One corner is enough to place a shell here; whether all of it stays inside is checked in
    // RefuseShellsAstray.
    const bool turns = shell != skin && shell->first > 0 && locator.Locate(FarCorners(shell->second).front()) < 0;
    BRep_Builder().Add(turned, turns ? shell->second.Reversed() : shell->second);
    isSame &= !turns;
  }
  return isSame ? solid : turned;
}

void RefuseShellsAstray(const TopoDS_Shape& solid) {
  if (solid.NbChildren() < 2) return;
  TopoDS_Shape skin;
  std::vector<TopoDS_Shape> hollows;
  for (const TopoDS_Shape& shell : EachPart(solid)) {
    // A volume of zero counts as skin, so it is refused beside another skin.
    const bool isHollow = MeasureVolume(shell).amount < 0;
    if (!isHollow && !skin.IsNull()) throw KernelFailure("the solid is several that overlap or lie apart", {solid});
    if (isHollow)
      hollows.push_back(shell);
    else
      BRep_Builder().Add(skin = solid.EmptyCopied(), shell);
  }
  // The skin may come after its hollows, so they are collected first and located now.
  SolidLocator locator(skin);
  for (const TopoDS_Shape& hollow : hollows)
    for (const gp_Pnt& corner : FarCorners(hollow))
      if (locator.Locate(corner) >= 0) throw KernelFailure("a hollow reaches out of the solid", {hollow});
  // Each pair once, as the test works both ways.
  for (size_t i = 0; i < hollows.size(); i++)
    for (size_t k = 0; k < i; k++)
      if (HaveCommonRoom(hollows[i], hollows[k]))
        throw KernelFailure("hollows of the solid run into each other", {hollows[i], hollows[k]});
}

// The area takes long to measure: few are so small in their box.
void RefuseThinSolid(const TopoDS_Shape& solid, double volume) {
  Bnd_Box box;
  for (const gp_Pnt& corner : FarCorners(solid)) box.Add(corner);
  const gp_XYZ size = box.CornerMax().XYZ() - box.CornerMin().XYZ();
  const double widest = std::max({size.X() * size.Y(), size.Y() * size.Z(), size.Z() * size.X()});
  // A plate of area A and thickness t has the volume A * t and a surface of about 2 * A. So this
  // asks whether t exceeds the tolerance, with the widest side of the box for A, and the next test
  // asks the same with the measured area.
  if (volume > LengthTolerance * widest) return;
  if (2 * volume < LengthTolerance * MeasureArea(solid).amount)
    throw KernelFailure("the solid is thinner than what counts as a length", {solid});
}

void RefuseFacesLost(const TopoDS_Shape& read, const KernelResult& entered) {
  TopTools_MapOfShape borders;
  std::vector<TopoDS_Shape> skin;
  for (const TopoDS_Face& face : EachFace(entered.shape))
    if (face.Orientation() <= TopAbs_REVERSED && borders.Add(face)) skin.push_back(face);
  // A face is there if the history leads to a face of the skin. Failing that, a point inside it
  // must lie close to the skin, as when another face has taken its place.
  const auto isThere = [&](const TopoDS_Shape& face) {
    const std::vector<TopoDS_Shape> images = ImagesOf(std::vector{face}, *entered.history);
    if (std::ranges::any_of(images, [&](const TopoDS_Shape& image) { return borders.Contains(image); })) return true;
    const gp_Pnt inside = InnerPoint(TopoDS::Face(face));
    return NearestPoints(BRepBuilderAPI_MakeVertex(inside), CompoundOf(skin)).distance < 10 * LengthTolerance;
  };
  std::vector<TopoDS_Shape> lost;
  for (const TopoDS_Shape& solid : EachSolid(read))
    for (const TopoDS_Face& face : EachFace(solid))
      if (!isThere(face)) lost.push_back(face);
  if (lost.empty()) return;
  // Internal and external faces are kept out of the skin above, so they can end up among the lost;
  // the first one chooses the message for all.
  const bool isWithin = lost.front().Orientation() > TopAbs_REVERSED;
  throw KernelFailure(isWithin ? "faces of the solid lie inside it and border nothing" : "faces of the solid got lost",
                      lost);
}

}  // namespace kernel
