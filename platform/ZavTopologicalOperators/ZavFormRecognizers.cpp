/*
 * Turns recognised holes, pads, pockets, shafts and grooves into groups of cell manifolds on the
 * output live body, each group carrying an attribute that describes the form. The agents differ in
 * the recogniser they run and the features they keep. They share a declarer, built anew for each
 * call, which holds the live body and a face graph of its shape and translates kernel faces and
 * edges into manifolds and edges of the body. A form for which no manifold of its own is found
 * gives no group.
 */
#include "ZavFormRecognizers.h"

#include "SweptFeaturesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavMathKernel.h"

namespace {

using Form = ZavFormManifoldAttribute::Form;

class FormDeclarer {
 public:
  explicit FormDeclarer(const ZavDeclarativeManifoldAgent& agent)
      : _Live(*agent.GetManager()->GetOutputLiveBody()), _Graph(ZavShapeOf(*_Live.GetBody())) {}
  const FaceGraph& GetGraph() const { return _Graph; }

  void Declare(const Extrusion& extrusion, ZavFormManifoldAttribute::Kind kind, const std::vector<double>& radii = {},
               const gp_Ax1* axis = nullptr) {
    Form form;
    form.kind = kind;
    form.depth = extrusion.depth;
    form.radii = radii;
    form.contour = EdgesOf(extrusion.contour);
    form.walls = ManifoldsOf(extrusion.walls), form.supports = ManifoldsOf(extrusion.supports);
    form.exits = ManifoldsOf(extrusion.exits), form.ends = ManifoldsOf(extrusion.ends);
    form.transitions = ManifoldsOf(extrusion.blends);
    // It starts on the contour: in the middle of a round one, else at one of its edges.
    const gp_Pnt start = extrusion.contour.empty() ? gp_Pnt() : MiddlePoint(extrusion.contour[0]);
    // With an empty contour the start is the origin, and the axis passes through there.
    form.axis = ZavMathLine(FromKernel(start), FromKernel(gp_Vec(extrusion.direction)));
    // Only the location of the given axis counts; the direction stays that of the extrusion, so
    // that it keeps its sense. The start is projected onto that line: with an axis through (0, 0,
    // 0) along z and a start at (5, 0, 10), the form's axis begins at (0, 0, 10).
    if (axis) {
      const ZavMathLine line(FromKernel(axis->Location()), form.axis.GetDirection());
      form.axis = ZavMathLine(line.Project(FromKernel(start)), form.axis.GetDirection());
    }
    Add(std::move(form));
  }

  void Declare(const Revolution& revolution) {
    Form form;
    // Whether material is added decides the kind; a partial turn changes only the angle that is
    // stored.
    form.kind = revolution.adds ? ZavFormManifoldAttribute::Shaft : ZavFormManifoldAttribute::Groove;
    form.axis = ZavMathLine(FromKernel(revolution.axis.Location()), FromKernel(gp_Vec(revolution.axis.Direction())));
    form.angle = revolution.angle;
    form.walls = ManifoldsOf(revolution.faces), form.ends = ManifoldsOf(revolution.caps);
    form.limits = ManifoldsOf(revolution.limits);
    Add(std::move(form));
  }

 private:
  void Add(Form form) {
    // A copy, since the form is moved into the attribute below. Supports, exits and limits are
    // recorded in the attribute but do not become members of the group.
    ZavListPtrZavCellManifold own = form.walls;
    own.AppendIfAbsent(form.ends);
    own.AppendIfAbsent(form.transitions);
    if (own.IsEmpty()) return;
    const auto group = std::make_shared<ZavCellManifoldGroup>(
        _Live.GetBody()->GetFactory(), 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldExtrusionLayer(), own);
    group->SetManifoldAttribute(
        SharedPtr<ZavManifoldAttribute>::Take(new ZavFormManifoldAttribute(std::move(form))).get());
    _Live.AddGroup(group);
  }
  // Several faces can belong to one manifold, which is then listed once; faces without a manifold
  // are left out.
  ZavListPtrZavCellManifold ManifoldsOf(const std::vector<TopoDS_Face>& faces) const {
    ZavListPtrZavCellManifold manifolds;
    for (const TopoDS_Face& face : faces)
      if (ZavCellManifold* manifold = _Live.GetCellManifold(ZavCellOf(*_Live.GetBody()->GetFactory(), face)))
        manifolds.AppendIfAbsent(manifold);
    return manifolds;
  }
  // Keeps the order of the contour. Edges without a cell are skipped, so the result can be shorter
  // than the input.
  ZavListPtrZavEdge EdgesOf(const std::vector<TopoDS_Edge>& edges) const {
    ZavListPtrZavEdge found;
    for (const TopoDS_Edge& edge : edges)
      if (ZavCell* cell = ZavCellOf(*_Live.GetBody()->GetFactory(), edge)) found.Append(cell->GetAsEdge());
    return found;
  }

  // Must stay declared before the graph, whose initialiser reads the body through it.
  ZavLiveBody& _Live;
  const FaceGraph _Graph;
};

}  // namespace

HRESULT ZavHoleManifoldCreator::CreateImageManifolds() {
  FormDeclarer declarer(*this);
  // The feature's own axis goes along, as the start on the contour need not lie on the centre line
  // of the bore.
  for (const FormFeature& feature : RecogniseForms(declarer.GetGraph()))
    if (feature.kind == FormKind::Hole)
      if (const std::optional<Extrusion> extrusion = ExtrusionOf(feature))
        declarer.Declare(*extrusion, ZavFormManifoldAttribute::Hole, feature.radii, &feature.axis);
  return S_OK;
}

HRESULT ZavPadPocketManifoldCreator::CreateImageManifolds() {
  FormDeclarer declarer(*this);
  for (const FormFeature& feature : RecogniseForms(declarer.GetGraph())) {
    // Holes are left to the hole agent, so that the two do not group the same feature twice.
    if (feature.kind == FormKind::Hole) continue;
    if (const std::optional<Extrusion> extrusion = ExtrusionOf(feature))
      declarer.Declare(*extrusion, extrusion->adds ? ZavFormManifoldAttribute::Pad : ZavFormManifoldAttribute::Pocket,
                       feature.radii);
  }
  // These come from the graph and the direction alone, not from the features above, and carry no
  // radii.
  if (_Direction)
    for (const Extrusion& pad : OuterPads(declarer.GetGraph(), gp_Dir(KernelVector(*_Direction))))
      declarer.Declare(pad, ZavFormManifoldAttribute::Pad);
  return S_OK;
}

HRESULT ZavShaftsAndGroovesManifoldCreator::CreateImageManifolds() {
  FormDeclarer declarer(*this);
  for (const Revolution& revolution : RecogniseRevolutions(declarer.GetGraph())) declarer.Declare(revolution);
  return S_OK;
}
