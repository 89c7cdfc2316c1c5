/*
 * Turns the forms that the recognition kernel finds on a body into groups of cell manifolds on the
 * output live body. `CreateImageManifolds` takes the given recognition or makes one, and hands a
 * `Declarer` to the `Declare` of the creator at hand. That one chooses among the forms, drops
 * those that others cover, and passes the rest on; the `Declarer` translates faces and edges and
 * adds the groups. The kernel keeps most of what it found, so creators that share a recognition
 * also share that work.
 */
#include "ZavFormRecognizers.h"

#include <ElCLib.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <gp_Lin.hxx>
#include <numbers>

#include "AroundAxisKernel.h"
#include "AttachedPadsKernel.h"
#include "BoresKernel.h"
#include "DomesKernel.h"
#include "DraftKernel.h"
#include "DraftedFormsKernel.h"
#include "EdgeStepsKernel.h"
#include "EditEffort.h"
#include "EndConesKernel.h"
#include "ExactFormsKernel.h"
#include "FreeStepsKernel.h"
#include "GroupsKernel.h"
#include "LayersKernel.h"
#include "LogoFeaturesKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "RemoveFacesKernel.h"
#include "RevolutionsKernel.h"
#include "ShapeQueriesKernel.h"
#include "WallRingsKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavFormProfileKernel.h"
#include "ZavFormRecognitionKernel.h"
#include "ZavMathKernel.h"

using Form = ZavFormManifoldAttribute::Form;

// Translates kernel forms into `Form` attributes; each public way in ends in `Add`. It holds
// references to the live body and to the recognition, so both must outlive it.
class ZavFormManifoldCreator::Declarer {
 public:
  Declarer(ZavLiveBody& live, ZavFormRecognition::Kernel& known) : known(known), _Live(live) {}

  void Declare(const Extrusion& extrusion, ZavFormManifoldAttribute::Kind kind, const std::vector<double>& radii = {}) {
    // It starts at one of the edges of its contour.
    const TopoDS_Edge first =
        extrusion.contour.empty() ? TopoDS::Edge(TopoDS_Iterator(extrusion.profile).Value()) : extrusion.contour[0];
    // The axis runs through the middle of that edge, not through the middle of the profile.
    Declare(extrusion, kind, radii, ProfileOf(extrusion), gp_Ax1(MiddlePoint(first), extrusion.direction));
  }
  // Derives extrusion, axis and profile from a hole that is known as a form; the overload for
  // drilled holes has them at hand.
  void DeclareHole(const FormFeature& hole, bool onAxis = false) {
    const Extrusion extrusion = ExtrusionOfHole(hole);
    // One radius without blends is described by its outline; a stepped or blended hole needs the
    // profile that is turned around its axis.
    const bool isPlain = hole.radii.size() == 1 && extrusion.blends.empty();
    // Of the round faces themselves: the profile of a turned hole ends exactly there.
    const bool isOpposite = hole.axis.Direction().Dot(extrusion.direction) < 0;
    // The axis is made to point the same way as the extrusion, so that the depth counts from the
    // start along it.
    const gp_Lin axis(isOpposite ? hole.axis.Reversed() : hole.axis);
    // The start is the foot of the perpendicular from the contour onto the axis: for the z axis
    // through the origin and a middle point (3, 0, 5) it is (0, 0, 5).
    const gp_Pnt start = ElCLib::Value(ElCLib::Parameter(axis, MiddlePoint(hole.contour[0])), axis);
    const TopoDS_Wire profile = isPlain ? ProfileOf(extrusion) : ProfileOf(RevolutionOf(hole));
    DeclareHole(hole, extrusion, profile, gp_Ax1(start, axis.Direction()), onAxis);
  }
  void DeclareHole(const DrilledHole& hole, bool onAxis) {
    DeclareHole(hole.form, hole.extrusion, hole.extrusion.profile, hole.axis, onAxis);
  }
  void Declare(const Revolution& revolution) {
    Form form;
    form.kind = revolution.adds ? ZavFormManifoldAttribute::Shaft : ZavFormManifoldAttribute::Groove;
    form.axis = ZavMathLine(FromKernel(revolution.axis.Location()), FromKernel(gp_Vec(revolution.axis.Direction())));
    // The measured angle counts for a part of a turn or where limiting faces exist; anything else
    // is taken as a full turn.
    form.angle = revolution.isPart || !revolution.limits.empty() ? revolution.angle : 2 * std::numbers::pi;
    form.walls = ManifoldsOf(revolution.faces), form.ends = ManifoldsOf(revolution.caps);
    form.ends.AppendIfAbsent(ManifoldsOf(revolution.ends));
    form.supports = ManifoldsOf(revolution.seats), form.limits = ManifoldsOf(revolution.limits);
    Add(std::move(form), {ProfileOf(revolution)});
  }

  void DeclareLogo(const Logo& logo) {
    Form form;
    form.kind = ZavFormManifoldAttribute::Logo;
    form.depth = logo.height;
    // The attribute stores half the size, as if it were a radius.
    form.radii = {logo.size / 2};
    // The logo names its forms by their index in `known.Forms()`, so it must have been recognised
    // from that very list. Its first form gives the supports, so there must be one.
    for (const int i : logo.forms) form.walls.AppendIfAbsent(ManifoldsOf(known.Forms()[i].faces));
    form.supports = ManifoldsOf(known.Forms()[logo.forms[0]].bases);
    Add(std::move(form), {}, ZavCellManifoldGroupLayerCatalog::GetCellManifoldLogoLayer());
  }

  ZavFormRecognition::Kernel& known;

 private:
  // The extrusion is taken by value, because its depth may be replaced here by the one measured on
  // the axis. Depth and axis come from the same span, so that start and depth fit together.
  void DeclareHole(const FormFeature& hole, Extrusion extrusion, const TopoDS_Wire& profile, const gp_Ax1& axis,
                   bool onAxis) {
    HoleSpan span{axis, extrusion.depth};
    if (onAxis) span = SpanOnAxis(hole, span);
    extrusion.depth = span.depth;
    Declare(extrusion, ZavFormManifoldAttribute::Hole, hole.radii, profile, span.axis);
  }
  void Declare(const Extrusion& extrusion, ZavFormManifoldAttribute::Kind kind, const std::vector<double>& radii,
               const TopoDS_Wire& profile, const gp_Ax1& axis) {
    Form form;
    form.kind = kind;
    // For an extrusion the angle field holds the draft, while for a revolution it holds the turn.
    form.depth = extrusion.depth, form.angle = extrusion.draft;
    form.radii = radii;
    form.contour = EdgesOf(extrusion.contour);
    form.walls = ManifoldsOf(extrusion.walls), form.supports = ManifoldsOf(extrusion.supports);
    form.exits = ManifoldsOf(extrusion.exits), form.ends = ManifoldsOf(extrusion.ends);
    form.transitions = ManifoldsOf(extrusion.blends), form.limits = ManifoldsOf(extrusion.sides);
    form.axis = ZavMathLine(FromKernel(axis.Location()), FromKernel(gp_Vec(axis.Direction())));
    Add(std::move(form), {profile, extrusion.windows, extrusion.between});
  }
  // Walls, ends and transitions make up the group. Supports and exits belong to neighbours and
  // step in when there is nothing else; with none of these either, no group is added.
  void Add(Form form, const ZavFormProfile& profile,
           const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::GetCellManifoldExtrusionLayer()) {
    ZavListPtrZavCellManifold own = form.walls;
    own.AppendIfAbsent(form.ends);
    own.AppendIfAbsent(form.transitions);
    if (own.IsEmpty()) own = form.supports, own.AppendIfAbsent(form.exits);  // a pad whose sides are all cut
    if (own.IsEmpty()) return;
    // A logo comes without a wire and so gets no profile.
    if (!profile.wire.IsNull()) form.profile = std::make_shared<ZavFormProfile>(profile);
    const auto group = std::make_shared<ZavCellManifoldGroup>(_Live.GetBody()->GetFactory(), 0, layer, own);
    group->SetManifoldAttribute(
        SharedPtr<ZavManifoldAttribute>::Take(new ZavFormManifoldAttribute(std::move(form))).get());
    _Live.AddGroup(group);
  }
  // Faces without a manifold on the live body are passed over, and several faces of one manifold
  // count once, so the result can be shorter than the input.
  ZavListPtrZavCellManifold ManifoldsOf(const std::vector<TopoDS_Face>& faces) const {
    ZavListPtrZavCellManifold manifolds;
    for (const TopoDS_Face& face : faces)
      if (ZavCellManifold* manifold = _Live.GetCellManifold(ZavCellOf(*_Live.GetBody()->GetFactory(), face)))
        manifolds.AppendIfAbsent(manifold);
    return manifolds;
  }
  // Edges without a cell are left out; the others keep the order of the contour.
  ZavListPtrZavEdge EdgesOf(const std::vector<TopoDS_Edge>& edges) const {
    ZavListPtrZavEdge found;
    for (const TopoDS_Edge& edge : edges)
      if (ZavCell* cell = ZavCellOf(*_Live.GetBody()->GetFactory(), edge)) found.Append(cell->GetAsEdge());
    return found;
  }

  ZavLiveBody& _Live;
};

HRESULT ZavFormManifoldCreator::CreateImageManifolds() {
  ZavLiveBody& live = *GetManager()->GetOutputLiveBody();
  // This pointer keeps the kernel alive while the declarer refers to it.
  const auto recognition = _Recognition ? _Recognition : std::make_shared<ZavFormRecognition>(*live.GetBody());
  Declarer declarer(live, recognition->GetKernel());
  OrNone([&] { Declare(declarer); });  // where the kernel stumbles, what was found until then counts
  // Success is reported even if the search broke off, as groups added before then stay.
  return S_OK;
}

void ZavHoleManifoldCreator::Declare(Declarer& declarer) const {
  ZavFormRecognition::Kernel& known = declarer.known;
  // Drilled holes go first, with the extrusion and axis that their own search found.
  if (_FindsDrilled)
    for (const DrilledHole& hole : known.Holes()) declarer.DeclareHole(hole, _MeasuresOnAxis);
  // Holes whose first face is drilled were declared above and are skipped. When drilled ones are
  // not asked for, that test is off, and such holes are declared like the others.
  for (const FormFeature& form : _FindsCrossing ? RoundHoles(known.graph, known.Forms()) : known.Forms())
    if (form.kind == FormKind::Hole && !(_FindsDrilled && known.IsDrilled(form.faces[0])))
      declarer.DeclareHole(form, _MeasuresOnAxis);
}

void ZavSlotManifoldCreator::Declare(Declarer& declarer) const {
  std::vector<Extrusion> slots;
  for (const FormFeature& feature : declarer.known.Forms()) {
    if (feature.kind != FormKind::Pocket) continue;
    std::optional<Extrusion> pocket = ExtrusionOf(feature);
    // If the straight extrusion is missing or has no slot size, the form with leaning sides gets a
    // try; the pocket is dropped if that has none either.
    if (!pocket || !SlotSizeOf(*pocket)) pocket = LeaningFormOf(feature);
    if (pocket && SlotSizeOf(*pocket)) slots.push_back(std::move(*pocket));
  }
  // Slots interrupted by other forms may be missing among the pockets. One is added unless its
  // first wall is a wall of a slot in the list, which also keeps out repeats among the crossed
  // ones.
  for (Extrusion& crossed : SlotsBetweenEnds(declarer.known.graph)) {
    const auto isKnown = [&](const Extrusion& slot) {
      return std::ranges::any_of(slot.walls, [&](const TopoDS_Face& wall) { return wall.IsSame(crossed.walls[0]); });
    };
    if (std::ranges::none_of(slots, isKnown)) slots.push_back(std::move(crossed));
  }
  for (const Extrusion& slot : slots) {
    const SlotSize size = *SlotSizeOf(slot);
    // The radii carry half the width, then half the length: 10 by 30 gives 5 and 15.
    declarer.Declare(slot, ZavFormManifoldAttribute::Slot, {size.width / 2, size.length / 2});
  }
}

void ZavLogoRecognizer::Declare(Declarer& declarer) const {
  // The logos hold indices into the same list from which `DeclareLogo` reads.
  for (const Logo& logo : RecogniseLogos(declarer.known.Forms())) declarer.DeclareLogo(logo);
}

// Whether the first of the parts, of which the others take something off, has all faces of a form.
static bool IsWhole(const std::vector<Extrusion>& parts, const FormFeature& form) {
  // Blends count when there are several parts. Take a form of 7 faces whose first part has 4
  // walls, 1 end and 2 blends: alone it covers 5 and is not whole, with a second part it covers 7
  // and is.
  return !parts.empty() && form.faces.size() <= parts[0].walls.size() + parts[0].ends.size() +
                                                    (parts.size() > 1) * parts[0].blends.size();
}

// The floor of a groove around a rod stands on both its sides: it is no pad, as the rod would fall apart without it.
static bool HoldsTogether(const FaceGraph& graph, const FormFeature& form) {
  TopTools_MapOfShape rims;
  for (const TopoDS_Edge& rim : form.rims) rims.Add(rim);
  // Cutting a body of one piece along the rims of a common boss leaves 2 pieces, the boss and the
  // rest, which is not more than 1 + 1. The floor of a groove around a rod leaves 3.
  return PiecesOf(graph, rims).size() > PiecesOf(graph).size() + 1;
}

void ZavPadPocketManifoldCreator::Declare(Declarer& declarer) const {
  // The modes exclude each other: wider ribs come before a given direction, and without both all
  // forms are searched.
  if (_FindsOnlyWiderRibs) {
    for (const Extrusion& rib : Ribs(declarer.known.graph, RibKind::Wider))
      declarer.Declare(rib, ZavFormManifoldAttribute::Pad);
  } else if (_Direction) {
    DeclareAlong(*_Direction, declarer);
  } else {
    DeclareForms(declarer);
  }
}

void ZavPadPocketManifoldCreator::DeclareAlong(const ZavMathDirection& way, Declarer& declarer) const {
  const gp_Dir direction(KernelVector(way));
  // Special pads and pockets are layers of the whole shape along the direction; asking for either
  // of them replaces the searches below.
  if (_FindsSpecialPads || _FindsSpecialPockets) {
    for (const Extrusion& layer : LayersAlong(declarer.known.shape, declarer.known.graph, direction))
      if (layer.adds ? _FindsSpecialPads : _FindsSpecialPockets)
        declarer.Declare(layer, layer.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
    return;
  }
  for (const Extrusion& pad : OuterPads(declarer.known.graph, direction))
    declarer.Declare(pad, ZavFormManifoldAttribute::Pad);
  // A ring whose first wall belongs to a known form is left out.
  for (const Extrusion& ring : _FindsRounded ? WallRings(declarer.known.graph, direction) : std::vector<Extrusion>())
    if (!declarer.known.FormOfFace(ring.walls[0]))
      declarer.Declare(ring, ring.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
  // The stock is asked for when it is wanted, since `Open` starts its search at the first call.
  // Blocks along other directions are dropped.
  for (const Extrusion& block : _FindsStock ? declarer.known.Open().stock : std::vector<Extrusion>())
    if (block.direction.IsParallel(direction, SmoothAngle)) declarer.Declare(block, ZavFormManifoldAttribute::Pad);
}

void ZavPadPocketManifoldCreator::DeclareForms(Declarer& declarer) const {
  const std::vector<FormFeature>& forms = declarer.known.Forms();
  // Points into `forms`, which the kernel keeps unchanged once found, so the pointers stay valid
  // to the end.
  std::vector<const FormFeature*> whole;
  for (const FormFeature& feature : forms) {
    // `on` is the index of the form that carries another one; a negative value means none.
    const auto standsInIt = [&](const FormFeature& other) {
      return other.on >= 0 && &forms[other.on] == &feature &&
             (other.kind == FormKind::Boss || other.kind == FormKind::Pad);
    };
    // Holes are no pockets, except for a round one in which a boss or pad stands, if such are
    // wanted.
    if (feature.kind == FormKind::Hole && !(_FindsRoundPockets && std::ranges::any_of(forms, standsInIt))) continue;
    if (!_FindsAttached && feature.kind == FormKind::Boss && HoldsTogether(declarer.known.graph, feature)) continue;
    // A form is dropped here if all its faces are drilled; one face of its own is enough to keep
    // it.
    if ((_FindsAttached || !_FindsCrossingHoles) && declarer.known.IsDrilled(feature)) continue;
    // Drafted forms can consist of several parts, and the first covers what the others take away
    // from. Without any, a single extrusion is tried.
    std::vector<Extrusion> parts = _FindsAttached ? DraftedFormOf(feature) : std::vector<Extrusion>();
    if (parts.empty()) {
      std::optional<Extrusion> extrusion = ExtrusionOf(feature);
      // Unless the straight extrusion passes `GoAround`, leaning sides are preferred; if there are
      // none, the straight one stays.
      if (!_FindsAttached && !(extrusion && GoAround(extrusion->walls, extrusion->direction)))
        if (std::optional<Extrusion> leaning = LeaningFormOf(feature)) extrusion = std::move(leaning);
      if (extrusion) parts.push_back(std::move(*extrusion));
    }
    for (const Extrusion& part : parts)
      declarer.Declare(part, part.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket,
                       feature.radii);
    // Remembered so that the search for attached pads below does not declare the same form twice.
    if (IsWhole(parts, feature)) whole.push_back(&feature);
  }
  if (!_FindsAttached) return;
  for (const auto& attached : {StraightLegs(declarer.known.graph), Ribs(declarer.known.graph, RibKind::Bent),
                               DraftedPads(declarer.known.graph), DraftedRings(declarer.known.graph)})
    for (const Extrusion& pad : attached) {
      const FormFeature* form = declarer.known.FormOfFace(pad.walls[0]);
      if (declarer.known.IsDrilled(pad.walls[0])) continue;
      // Skipped is a pad whose form was declared whole above and which would cover all of it
      // again. A pad outside any form, or one that covers a part of it, is declared. With a draft,
      // the drafted parts of the form are compared instead of the pad alone.
      if (!form || std::ranges::find(whole, form) == whole.end() ||
          !IsWhole(pad.draft != 0 ? DraftedFormOf(*form) : std::vector{pad}, *form))
        declarer.Declare(pad, pad.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
    }
}

void ZavCutoutAdvancedRecognizer::Declare(Declarer& declarer) const {
  for (const FormFeature& feature : declarer.known.Forms()) {
    // Without exits a feature does not go through, so it is no cutout.
    if (feature.exits.empty()) continue;
    const std::optional<Extrusion> extrusion = ExtrusionOf(feature);
    if (feature.kind == FormKind::Hole)
      declarer.DeclareHole(feature);
    else if (extrusion && !extrusion->adds)
      declarer.Declare(*extrusion, ZavFormManifoldAttribute::Pocket, feature.radii);
  }
}

void ZavShaftsAndGroovesManifoldCreator::Declare(Declarer& declarer) const {
  ZavFormRecognition::Kernel& known = declarer.known;
  // A face counts as part of a hole if it was drilled or if the form that owns it is a hole.
  const auto isHole = [&](const TopoDS_Face& face) {
    const FormFeature* form = known.FormOfFace(face);
    return known.IsDrilled(face) || (form && form->kind == FormKind::Hole);
  };
  for (const Revolution& revolution : RecogniseRevolutions(known.graph)) {
    // One face outside the holes is enough to keep a revolution.
    if (std::ranges::all_of(revolution.faces, isHole)) continue;
    // Drilled holes are taken out of turned material, while grooves are declared as they were
    // found.
    declarer.Declare(revolution.adds ? WithoutHoles(revolution, known.Holes()) : revolution);
  }
}

// All that is left of a cut from the block that held a pad, too, is the face on which the pad stands.
static bool IsGroundOfPad(const Extrusion& cut, const std::vector<FormFeature>& forms) {
  // One face in all, be it a wall or an end; the next line relies on that to pick it.
  if (cut.walls.size() + cut.ends.size() != 1) return false;
  const TopoDS_Face& ground = cut.walls.empty() ? cut.ends[0] : cut.walls[0];
  return std::ranges::any_of(forms, [&](const FormFeature& form) {
    return (form.kind == FormKind::Pad || form.kind == FormKind::Boss) &&
           std::ranges::any_of(form.bases, [&](const TopoDS_Face& base) { return base.IsSame(ground); });
  });
}

void ZavNotchManifoldCreator::Declare(Declarer& declarer) const {
  ZavFormRecognition::Kernel& known = declarer.known;
  // The flag also chooses which open forms are read: with it, the grooves of an outline count too.
  // The kernel keeps both results apart, so neither replaces the other.
  for (const Extrusion& notch : known.Open(_MeasuresWalls).cuts)
    if (!_MeasuresWalls)
      declarer.Declare(notch, ZavFormManifoldAttribute::Notch);
    else if (!IsGroundOfPad(notch, known.Forms()))
      declarer.Declare(WithinItsWalls(notch, known.graph), ZavFormManifoldAttribute::Notch);
}

void ZavSmallStepManifoldCreator::Declare(Declarer& declarer) const {
  const FaceGraph& graph = declarer.known.graph;
  // Straight and turned steps come from one search, though the turned ones are declared at the
  // very end.
  const EdgeSteps steps = StepsAtEdges(graph);
  if (_FindsStraight)
    for (const Extrusion& step : steps.straight)
      declarer.Declare(step, step.adds         ? ZavFormManifoldAttribute::Pad
                             : step.draft != 0 ? ZavFormManifoldAttribute::Pocket
                                               : ZavFormManifoldAttribute::Notch);
  // All that follows deals with turned forms and what goes with them, including the bars and
  // outlines that are extruded.
  if (!_FindsTurned) return;
  // A ring whose bore widens to its very rims was turned in one go: a bore drilled through a shaft would not make it.
  for (const Revolution& ring : RecogniseRevolutions(graph))
    if (ring.adds && std::ranges::any_of(ring.faces, [&](auto& face) { return declarer.known.IsDrilled(face); }))
      declarer.Declare(ring);
  for (const Revolution& turn : TurnsAmongSides(graph)) declarer.Declare(turn);
  // Domes give both kinds of form: bars are added as pads, cuts are declared as revolutions.
  const Domes domes = DomesOf(declarer.known.shape, graph);
  for (const Extrusion& bar : domes.bars) declarer.Declare(bar, ZavFormManifoldAttribute::Pad);
  for (const Revolution& cut : domes.cuts) declarer.Declare(cut);
  const AroundAxis around = FormsAroundAxes(declarer.known.shape, graph);
  for (const Revolution& turn : around.turned) declarer.Declare(turn);
  for (const Extrusion& outline : around.outlines)
    declarer.Declare(outline, outline.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Notch);
  for (const Revolution& step : steps.turned) declarer.Declare(step);
}

void ZavStackManifoldCreator::Declare(Declarer& declarer) const {
  constexpr double MostSecondsToRemove = 0.5;  // of work
  const auto& [shape, graph] = std::tie(declarer.known.shape, declarer.known.graph);
  // `holes` keeps the drilled faces apart for the removal below, while `steps` holds them together
  // with the faces of edge steps for the choice of the main direction.
  std::vector<TopoDS_Face> holes, steps = FacesOfEdgeSteps(graph), left;
  for (const DrilledHole& hole : declarer.known.Holes())
    for (const TopoDS_Face& face : hole.form.faces) holes.push_back(face), steps.push_back(face);
  const std::optional<MainDirection> main = MainDirectionOf(graph, steps);
  if (!main) return;
  constexpr int Many = 8;  // free forms: to take them off takes long
  const auto free = std::ranges::count_if(main->others, [](const TopoDS_Face& face) { return IsFree(face); });
  // It also gives up if half of all faces or more are free: with 10 faces, 5 free ones end the
  // search and 4 do not.
  if (free > Many || 2 * free >= graph.NbFaces()) return;
  std::vector<TopoDS_Face> all = main->others;
  // A drilled face may be among the others already and must not be listed twice.
  for (const TopoDS_Face& face : holes) AddOnce(all, face);
  // Takes off all that does not belong to the main direction. The effort object lives inside the
  // lambda, so it is gone before the layers are searched. A null shape means that the removal
  // failed, and then nothing is declared.
  const TopoDS_Shape before = [&] {
    const EditEffort effort(MostSecondsToRemove);
    return all.empty() ? shape : OrNone([&] { return RemoveFaces(shape, all, &left).shape; });
  }();
  if (before.IsNull()) return;
  // Lets the search test a draft by building the prism with leaning sides; a null result rejects
  // that draft.
  const auto canLean = [](const Prism& prism, double draft) {
    return !WithLeaningSides(prism.Solid(), gp_Pln(FormOf(prism.profile).frame), prism.direction, draft).IsNull();
  };
  // Layers are sought on the reduced shape, with the full shape and its graph passed along.
  for (const Extrusion& layer : ExactLayersAlong(before, main->direction, shape, graph, canLean))
    declarer.Declare(layer, layer.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
}

void ZavReliefManifoldCreator::Declare(Declarer& declarer) const {
  // Reads the same list that `CountRelief` counts.
  for (const Extrusion& part : declarer.known.Relief())
    declarer.Declare(part, part.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
}

void ZavDifferenceManifoldCreator::Declare(Declarer& declarer) const {
  const TopoDS_Shape& shape = declarer.known.shape;
  // The search at free forms yields straight steps and leaves the turned list empty, so the loop
  // over turned forms then has nothing to do.
  const Differences differences =
      _FindsFreeForms ? Differences{StepsAtFreeForms(ZavShapeOf(_Other), shape, declarer.known.graph), {}}
                      : DifferencesBetween(ZavShapeOf(_Other), shape, declarer.known.graph);
  if (_FindsTurned)
    for (const Revolution& turn : differences.turned) declarer.Declare(turn);
  for (const Extrusion& prism : differences.straight)
    declarer.Declare(prism, prism.adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket);
}
