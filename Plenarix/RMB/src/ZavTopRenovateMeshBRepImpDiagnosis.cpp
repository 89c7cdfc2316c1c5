// The model of the solid, and what there is to say about it.
#include <algorithm>
#include <cmath>
#include <optional>

#include "HoxTkCompatCtx.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavRibGrowth.h"
#include "ZavRibJoin.h"
#include "ZavRmbFltB.h"
#include "ZavRmbPpgA.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavSpcRmbFac.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRenovateMeshBRepImp.h"
#include "ZavTopRmbEdg.h"
#include "ZavTopRmbFac.h"
#include "ZavTopRmbUtilities.h"

#define THROW(Kind) throw ZavTopOpIntError(ZavTopOpIntError::Kind, __FILE__, __LINE__)

using Imp = ZavTopRenovateMeshBRepImp;
using Faces = ZavListPtrZavTopRmbFac;
using Edges = ZavListPtrZavTopRmbEdg;

namespace {

const std::string Line(78, '-'), WideLine(114, '-');

// What one analysis writes: a title, its findings, a closing line. Nothing without traces.
class Report {
 public:
  // With a trace level of 0 the report stays silent. The closing line is composed here and written
  // by the destructor, so it follows whatever is written while the report lives.
  Report(int traceLevel, const char* title, bool isWide = false)
      : _IsOn(traceLevel != 0), _End("\n " + (isWide ? WideLine + "\n" : Line + "\n\n")) {
    if (isWide)
      *this << "\n " << WideLine << "\n" << std::string(48, ' ') << title << "\n " << WideLine << "\n";
    else
      *this << "\n " << title << "\n " << Line;
  }
  ~Report() { *this << _End; }
  // A copy would write the closing line a second time.
  Report(const Report&) = delete;

  template <class T>
  Report& operator<<(const T& value) {
    // Only the output is dropped without traces: the arguments are still evaluated, so an analysis
    // calls the same getters either way.
    if (_IsOn) ZavHoxOutput::GetOut() << value;
    return *this;
  }
  Report& Fac(const ZavTopRibFac* face) { return *this << "\nFac_" << face->GetCell()->GetTag(); }
  Report& Edg(const ZavTopRibEdg* edge) { return *this << "\nEdg_" << edge->GetCell()->GetTag(); }

 private:
  bool _IsOn;
  std::string _End;
};

// How far the faces of an edge turn against each other, in degrees, without their sign.
struct Turn {
  explicit Turn(ZavTopRmbEdg* edge) {
    const double a = edge->GetMinAngle() * ZavRadianToDegree, b = edge->GetMaxAngle() * ZavRadianToDegree;
    most = std::max(std::abs(a), std::abs(b));
    // A range that crosses zero is flat somewhere: -3 to 2 gives least 0 and most 3, while -4 to
    // -1 gives least 1 and most 4.
    least = a < 0 && b > 0 ? 0 : std::min(std::abs(a), std::abs(b));
  }
  double least, most;
};

double Folded(double degrees) {
  // Directions count as lines without a sense: 175 degrees becomes 5, while 90 stays 90. Expects 0
  // to 180.
  return std::min(degrees, 180 - degrees);
}

// The mean of its faces; none where one of them is not round, or where they differ.
std::optional<double> RadiusOf(const ZavRmbJoin& corner) {
  const ZavListPtrZavTopRibFac& faces = corner.GetRfoFacs();
  double sum = 0, last = 0;
  for (ZavTopRibFac* each : faces) {
    auto* face = static_cast<ZavTopRmbFac*>(each);
    if (!face->IsCylinder() && !face->IsSphere() && !face->IsTorus()) return {};
    const double radius = face->GetRoundRadius();
    // A sum of 0 marks the first face. Each later one is held against the face before it in the
    // list, not against the mean.
    if (sum > 0 && std::abs(radius - last) > 100 * face->GetResolution()) return {};
    sum += radius, last = radius;
  }
  if (faces.IsEmpty()) return {};
  return sum / faces.Size();
}

}  // namespace

// --- The model --------------------------------------------------------------------------------------------------

void Imp::TakeInput() {
  // A missing or empty shell and a first cell that is no face all end as null here and are refused
  // together. Only this first face is checked to belong to the body.
  ZavFace* first = _Shell && _Shell->GetNbCells() > 0 ? _Shell->GetCell(1)->GetAsFace() : nullptr;
  if (!first || !_Body->Contains(first)) THROW(InvalidInput);
  _WorkingBody = _Body, _WorkingShell = _Shell, _WorkingFacesToIgnore = _FacesToIgnore;
}

// Builds the model and runs the analyses on it. The order matters: Analyse_Mics sets the marks by
// which later analyses pass over tiny faces, and Analyse_Srnm creates the fillet groups that
// Analyse_FltB reads.
void Imp::Diagnose() {
  const ZavTopHealPerf::Run timed(&_DiagnosisTime);
  if (!_WorkingBody) TakeInput();
  // The container and BuildRibbons need a live body. Recognise swaps in a body whose fillets are
  // known; a renovation that nobody watches skips that step and attaches a fresh live body to the
  // working body.
  if (!_WorkingBody->GetLiveBody())
    IsWatched() ? Recognise() : _WorkingBody->SetLiveBody(std::make_unique<ZavLiveBody>(_WorkingBody));
  const ZavRmbSettings settings{_LinearTolerance, _AngularTolerance, _AdjustMode, _CanonicalDirections, _TraceLevel};
  _Container = std::make_unique<ZavRmbContainer>(GetFactory(), &GetTopData(), _WorkingBody->GetLiveBody(),
                                                 _WorkingShell, settings);
  _Context = std::make_unique<ZavRmbCtxt>(GetHoxLevel(GetSoftwareConfiguration()));
  // The container gets a bare pointer; _Context owns the object and has to outlive the container's
  // use of it.
  _Container->SetContext(_Context.get());
  BuildFaceWrappers();
  BuildRibbons();
  const auto reportOn = [&](std::initializer_list<void (Imp::*)()> analyses) {
    // Analyses passed here are skipped in a plain renovation, so none of them may prepare anything
    // that the ones called directly depend on.
    for (const auto analyse : analyses)
      if (IsWatched()) (this->*analyse)();
  };
  Analyse_Mics();
  reportOn({&Imp::Analyse_Gaps, &Imp::Analyse_Free, &Imp::Analyse_NMFs});
  _Container->PrepareOrder();
  reportOn({&Imp::Analyse_Ribs, &Imp::Analyse_Surf, &Imp::Analyse_Axis});
  Analyse_Srnm();
  reportOn({&Imp::Analyse_Vivs, &Imp::Analyse_Tgts});
  Analyse_PpgA();
  Analyse_FltB();
  reportOn({&Imp::OrderBundles});
}

// A renovation needs no more than what moves its faces, unless somebody wants to see the rest.
bool Imp::IsWatched() const {
  return _Mode != ZavRmbMode_Renovation || _TraceLevel != 0 || _ShowsBodies != 0;
}

// Fillets have to be known. The recognised body shares all cells with the input.
void Imp::Recognise() {
  const ZavTopHealPerf::Run timed(&_RecognitionTime);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavTopData data(GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
      ZavCreateBRepToDRepOperator(GetFactory(), &data, _WorkingBody));
  if (recogniser->Run() != 0 || !recogniser->GetResult()) THROW(InvalidInput);
  // Listed as a step body so that ReleaseModel removes it, unless it became the result.
  _StepBodies.Append(_WorkingBody = recogniser->GetResult());
  // The shell so far belongs to the input body; a face shared by both bodies leads to the matching
  // shell in the recognised one.
  _WorkingShell = _WorkingBody->GetShell(_WorkingShell->GetCell(1)->GetAsFace());
}

void Imp::BuildFaceWrappers() {
  for (int i = 1; i <= _WorkingShell->GetNbCells(); ++i) {
    ZavFace* face = _WorkingShell->GetCell(i)->GetAsFace();
    if (!face) THROW(BadTopology);
    _Container->CreateFac(face);
  }
  // Comes after the loop above, since an ignored face is found by the wrapper created there.
  for (ZavFace* face : _WorkingFacesToIgnore) {
    ZavRmbObj* wrapper = _Container->GetCellWrapper(face);
    if (!wrapper) THROW(InvalidInput);  // of another shell
    static_cast<ZavTopRmbFac*>(wrapper->CastToFac())->MarkIgnored();
  }
}

void Imp::BuildRibbons() {
  ZavListPtrZavDeclarativeManifold features;
  _WorkingBody->GetLiveBody()->GetDeclarativeManifolds(features);
  const auto isInShell = [&](const ZavDeclarativeManifold* feature) {
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    // The first face stands for the whole feature; a feature without faces is left out.
    return !faces.IsEmpty() && _WorkingShell->Contains(faces[1]);
  };
  for (ZavDeclarativeManifold* feature : features) {
    ZavBoneFillet* bone = feature->GetAsBoneFillet();
    ZavJointFillet* joint = feature->GetAsJointFillet();
    if ((!bone && !joint) || !isInShell(feature)) continue;
    if (bone)
      _Container->CreateBone()->SetBoneFillet(bone);
    else
      _Container->CreateJoin()->SetJointFillet(joint);
    // Relies on a new ribbon being the last: indices count from 1, so the number of ribbons is its
    // index.
    _Container->GetRibbon(_Container->GetNbRibbons())->SetInput(true);
  }
  // Two loops, so that all ribbons are initialised before the first is built.
  for (int i = 1; i <= _Container->GetNbRibbons(); ++i) _Container->GetRibbon(i)->Init();
  for (int i = 1; i <= _Container->GetNbRibbons(); ++i) _Container->GetRibbon(i)->Build();
}

// Which fillets were built last, and together with which others.
void Imp::OrderBundles() {
  const int nbBones = _Container->GetNbBones();
  if (nbBones == 0) return;
  // One bundle per bone, created in the same order, so the loops below can count bundles by
  // nbBones.
  for (int i = 1; i <= nbBones; ++i) {
    ZavRmbBFil* bundle = _Container->CreateBFil();
    bundle->AddRibbon(_Container->GetBone(i));
    bundle->CreateSkin();
  }
  _Container->CreateLnkr();
  using Bundle = ZavRmbBFil;
  // One step is done for all bundles before the next begins, so a later step finds the links of
  // every bundle, not just of those before it. The order of this list is part of the method: links
  // first, then priorities, then checks.
  for (const auto step :
       {&Bundle::LinkStep, &Bundle::LinkRSCO, &Bundle::LinkPpln, &Bundle::LinkTrtg, &Bundle::LinkNtch,
        &Bundle::BuildGlobalPriorityLinks, &Bundle::CheckLoneBone, &Bundle::CheckStep, &Bundle::CheckRSCO,
        &Bundle::CheckPpln, &Bundle::CheckTrtg, &Bundle::CheckSRad, &Bundle::CheckNtch})
    for (int i = 1; i <= nbBones; ++i) (_Container->GetBFil(i)->*step)();
  ZavRibGrowth(*_Container).Run();

  Faces last;
  for (int i = 1; i <= nbBones; ++i) {
    const Bundle* bundle = _Container->GetBFil(i);
    // Validity is asked only now, after links, checks and growth. Bundles may share faces, hence
    // the test on appending.
    if (!bundle->IsValid()) continue;
    ZavListPtrZavTopRibFac faces;
    bundle->GetFaceWrappers(faces);
    for (ZavTopRibFac* face : faces) last.AppendIfAbsent(static_cast<ZavTopRmbFac*>(face));
  }
  ShowFaces("DbgBodyOrd_1", {{last, 12}});
}

// --- Showing ----------------------------------------------------------------------------------------------------

// A body that cannot be shown never ends the run.
static constexpr int Uncoloured = 0;

void Imp::ShowFaces(const char* name, const std::vector<Colored>& groups) {
  if (!_ShowsBodies) return;
  ZavListPtrZavFace cells;
  ZavRawCollint numbers, red, green, blue;
  for (const auto& [faces, color] : groups) {
    // Uncoloured is not looked up; -1 in all three channels stands for it.
    const ZavHoxDebug::Color put =
        color == Uncoloured ? ZavHoxDebug::Color{-1, -1, -1} : *ZavTopRmbUtilities::GetColor(color);
    red.Append(put.red), green.Append(put.green), blue.Append(put.blue);
    // Ties the face to its group's colour by the size of the colour lists, which is the group's
    // position from 1: faces of the second group get 2.
    for (const ZavTopRmbFac* face : faces) cells.Append(face->GetCell()), numbers.Append(red.Size());
  }
  if (cells.IsEmpty()) return;
  HoxTkCompatCtx().Run([&] {
    ZavBody* body = nullptr;
    ZavTopRmbUtilities::CreateResult_c(GetFactory(), GetSoftwareConfiguration(), _WorkingBody, name, cells, numbers,
                                       red, green, blue, body, _DebugJournals.emplace_back());
    // Kept for the destructor, which removes these bodies unless they are meant to stay.
    _DebugBodies.Append(body);
  });
}

void Imp::ShowEdges(const char* name, const Edges& edges, int color) {
  if (!_ShowsBodies || edges.IsEmpty()) return;
  HoxTkCompatCtx().Run([&] {
    ZavListPtrZavEdge cells;
    for (const ZavTopRmbEdg* edge : edges) cells.Append(edge->GetCell());
    _DebugBodies.Append(
        ZavTopRmbUtilities::CreateEdgeBody(GetFactory(), GetSoftwareConfiguration(), name, cells, color));
  });
}

// --- Analyses ---------------------------------------------------------------------------------------------------

void Imp::Analyse_Mics() {
  const double resolution = GetFactory()->GetResolution();
  Report report(_TraceLevel, "Analyse_Mics");
  Faces faces;
  for (ZavTopRmbFac* face : _Container->GetFacs()) {
    const double ratio = face->GetAreaRatio();
    report.Fac(face) << "  ratio = " << ratio;
    // Limits scale with the resolution: at 0.001 a face is micro below a ratio of 0.1 and an edge
    // below a length of 0.01. The marks are set with or without traces, as Analyse_Surf,
    // Analyse_Axis and Analyse_PpgA pass over micro faces.
    if (ratio < 100 * resolution) face->MarkMicro(), faces.Append(face);
  }
  Edges edges;
  for (ZavTopRmbEdg* edge : _Container->GetEdgs()) {
    const double length = edge->GetLength();
    if (length >= 10 * resolution) continue;
    report.Edg(edge) << "  length = " << length;
    edge->MarkMicro(), edges.Append(edge);
  }
  ShowFaces("DbgBodyMicFacs", {{faces, 1}});
  ShowEdges("DbgBodyMicEdgs", edges, 15);
}

void Imp::Analyse_Gaps() {
  Report report(_TraceLevel, "Analyse_Gaps");
  Edges edges;
  for (ZavTopRmbEdg* edge : _Container->GetEdgs()) {
    const double gap = edge->GetMaxGap();
    // Ten times the length limit of Analyse_Mics: at a resolution of 0.001, gaps above 0.1 are
    // told.
    if (gap <= 100 * GetFactory()->GetResolution()) continue;
    report.Edg(edge) << "  GlobalGap = " << gap;
    edges.Append(edge);
  }
  ShowEdges("DbgBodyGaps", edges, 17);
}

void Imp::Analyse_Free() {
  const Report report(_TraceLevel, "Analyse_Free");
  Edges edges;
  for (ZavTopRmbEdg* edge : _Container->GetEdgs())
    if (edge->IsFreeBorder()) edges.Append(edge);
  ShowEdges("DbgBodyFreeEdgs", edges, 15);
}

void Imp::Analyse_NMFs() {
  const Report report(_TraceLevel, "Analyse_NMFs");
  Edges edges;
  for (ZavTopRmbEdg* edge : _Container->GetEdgs())
    if (edge->IsNonManifold()) edges.Append(edge);
  ShowEdges("DbgBodyNMF_Edgs", edges, 15);
}

void Imp::Analyse_Ribs() {
  Report report(_TraceLevel, "Analyse_Ribs");
  // -1 stands for no radius yet, and is what gets printed when neither bones nor joins give one.
  double least = -1, greatest = -1;
  const auto count = [&](double radius) {
    least = least < 0 ? radius : std::min(least, radius);
    greatest = std::max(greatest, radius);
  };
  for (int i = 1; i <= _Container->GetNbBones(); ++i) {
    const ZavRmbBone* bone = _Container->GetBone(i);
    if (bone->IsVariableRadius() || bone->IsTritangent()) continue;
    report << "\n Bne_" << bone->GetTag() << "  rayon = " << bone->GetRadius();
    count(bone->GetRadius());
  }
  for (int i = 1; i <= _Container->GetNbJoins(); ++i)
    if (const auto radius = RadiusOf(*_Container->GetJoin(i))) {
      report << "\n Jnt_" << _Container->GetJoin(i)->GetTag() << "  rayon = " << *radius;
      count(*radius);
    }
  report << "\n " << Line << "\n  Rayon min = " << least << "\n  Rayon max = " << greatest;
}

void Imp::Analyse_Surf() {
  Report report(_TraceLevel, "Analyse_Surf");
  struct Kind {
    const char* name;
    int color;
    const char* ribbonName;  // null where ribbons count like others
    int ribbonColor;
    Faces faces, ofRibbons;
  };
  // The position in this table is the index chosen below, so rows and conditions have to change
  // together.
  Kind kinds[] = {{"DbgBodyToIgnore", 2, nullptr, 0, {}, {}},        {"DbgBodyPlns", 10, nullptr, 0, {}, {}},
                  {"DbgBodyCyls", 11, "DbgBodyRibCyls", 12, {}, {}}, {"DbgBodyCnes", 5, nullptr, 0, {}, {}},
                  {"DbgBodySphs", 13, "DbgBodyRibSphs", 14, {}, {}}, {"DbgBodyTors", 13, "DbgBodyRibTors", 14, {}, {}},
                  {"DbgBodyMhfs", 16, "DbgBodyRibMhfs", 17, {}, {}}, {"DbgBodyOths", 3, "DbgBodyRibOths", 4, {}, {}}};
  for (ZavTopRmbFac* face : _Container->GetFacs()) {
    if (face->IsMicro()) continue;
    double value;
    // The first condition that holds decides: an ignored plane goes to row 0, not 1.
    // GetFilletValue is asked last, of faces that are none of the kinds before, and only its
    // answer counts here, not the value.
    Kind& kind = kinds[face->IsIgnored()             ? 0
                       : face->IsPlane()             ? 1
                       : face->IsCylinder()          ? 2
                       : face->IsCone()              ? 3
                       : face->IsSphere()            ? 4
                       : face->IsTorus()             ? 5
                       : face->GetFilletValue(value) ? 6
                                                     : 7];
    (kind.ribbonName && face->GetRibbon() ? kind.ofRibbons : kind.faces).Append(face);
  }
  for (const Kind& kind : kinds) {
    ShowFaces(kind.name, {{kind.faces, kind.color}});
    if (kind.ribbonName) ShowFaces(kind.ribbonName, {{kind.ofRibbons, kind.ribbonColor}});
  }

  report << "\n " << Line << "\n\n   Valeurs parametres canoniques  ";
  for (ZavTopRmbFac* face : _Container->GetFacs()) {
    if (face->IsMicro()) continue;
    const auto tell = [&](const char* what, double value) {
      report << "\n RFac_" << face->GetCell()->GetTag() << what << value;
    };
    if (face->IsCylinder()) tell(" cylindre de rayon = ", face->GetRadius());
    if (face->IsSphere()) tell(" sphere   de rayon = ", face->GetRadius());
    // The angle is told as its complement: 60 degrees is written as 30.
    if (face->IsCone()) tell(" cone d'angle = ", 90 - face->GetConeAngle() * ZavRadianToDegree);
    if (face->IsTorus()) {
      tell(" tore de rayon majeur = ", face->GetMajorRadius());
      tell(" tore de rayon mineur = ", face->GetMinorRadius());
    }
  }
}

// Gathers the directions of faces into reference axes and adds up the area along each. The first
// face with a new direction sets the axis as it is, without averaging, so the order of faces
// matters.
void Imp::Analyse_Axis() {
  constexpr double SameAxis = 1, Exact = 0.01;  // degrees
  if (!_CanonicalAxes.empty()) THROW(InvalidInput);
  Report report(_TraceLevel, "Analyse_Axis");
  report << "\n Tol utilisee en deg: " << Exact;
  double total = 0, canonical = 0;
  std::vector<double> areas;
  for (ZavTopRmbFac* face : _Container->GetFacs()) {
    if (face->IsMicro() || face->IsIgnored()) continue;
    const double area = face->GetArea();
    total += area;
    double radius;
    if (_TraceLevel > 1 && face->GetFilletValue(radius)) report.Fac(face) << "  est un fillet de rayon = " << radius;
    // Faces without a direction count in the total but not in the canonical area, hence the two
    // percentages at the end.
    if (!face->HasDirection()) continue;
    canonical += area;
    const ZavMathDirection direction = face->GetDirection();
    int nbMatches = 0;
    std::size_t match = 0;
    for (std::size_t i = 0; i < _CanonicalAxes.size(); ++i) {
      const double angle = Folded(direction.GetAngleTo(_CanonicalAxes[i]) * ZavRadianToDegree);
      if (angle >= SameAxis) continue;
      ++nbMatches, match = i;
      // Told in units of Exact: 0.05 degrees is written as 5.
      if (angle > Exact)
        report << "\n Diff de " << angle / Exact << " TolAjust entre RFac_" << face->GetCell()->GetTag()
               << " et l'axe de reference " << static_cast<int>(i + 1) << "       (aire=" << area << ")";
    }
    // Two axes can lie between 1 and 2 degrees apart, so that a direction matches both: with axes
    // at 0 and 1.5 degrees, one at 0.8 does. Its area then goes to neither, and the shares may add
    // up to less than 100.
    if (nbMatches == 1) areas[match] += area;
    if (nbMatches == 0) _CanonicalAxes.push_back(direction), areas.push_back(area);
  }
  for (std::size_t i = 0; i < areas.size(); ++i) {
    const ZavMathVector axis = _CanonicalAxes[i] + ZavMathVector(0, 0, 0);  // without negative zeros
    report << "\nAxe_" << static_cast<int>(i + 1) << "[ " << axis.GetX() << " ," << axis.GetY() << " ," << axis.GetZ()
           << " ]\n       Aire = " << areas[i] << "     soit " << areas[i] / canonical * 100 << " % cano et "
           << areas[i] / total * 100 << " % tot";
  }
}

void Imp::Analyse_Srnm() {
  // Tori start first, then cylinders, then spheres. A face that already belongs to a fillet group
  // does not start another, so the order of kinds decides which face a group grows from.
  for (const auto isOfKind : {&ZavTopRmbFac::IsTorus, &ZavTopRmbFac::IsCylinder, &ZavTopRmbFac::IsSphere})
    for (ZavTopRmbFac* face : _Container->GetFacs())
      if ((face->*isOfKind)() && !face->IsIgnored() && !face->GetFilletAnalysis())
        _Container->CreateFltB(face)->Propagate();
  Report report(_TraceLevel, "Analyse_Srnm");
  int number = 0;
  Faces faces;
  for (const ZavRmbFltB* fillet : _Container->GetFltBs()) {
    if (!fillet->IsValid()) continue;
    report << "\nPpg Flt_" << ++number << " avec " << fillet->GetFaces().Size() << " faces";
    faces.Append(fillet->GetFaces());
  }
  ShowFaces("DbgBodyFltFacs", {{faces, 8}});
  Edges problems;
  // Done without traces too, as the borders are analysed here and not only shown.
  for (ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid()) fillet->AnalyseBorders(), problems.Append(fillet->GetBorderProblemEdges());
  ShowEdges("DbgBodyBrdPbs_Edgs", problems, 15);
}

void Imp::Analyse_Vivs() {
  Report report(_TraceLevel, "Analyse_Vivs");
  Edges changes, difference1, difference05, difference01, least1, least05, most1;
  for (ZavTopRmbEdg* edge : _Container->GetEdgs()) {
    if (edge->IsFreeBorder()) continue;
    // The angles are still in radians, so 0.01 is about 0.57 degrees, to be passed on both sides
    // of zero. The limit of 5 degrees comes later, so sharper edges are told here as well.
    if (edge->GetMinAngle() < -0.01 && edge->GetMaxAngle() > 0.01) {
      report.Edg(edge) << "  Chgmt convexite: AgMinDeg = " << edge->GetMinAngle() * ZavRadianToDegree
                       << " et AgMaxDeg = " << edge->GetMaxAngle() * ZavRadianToDegree;
      changes.Append(edge);
    }
    const Turn turn(edge);
    if (turn.most > 5 || turn.most < 0.1) continue;
    const double difference = turn.most - turn.least;
    if (difference > 1) report.Edg(edge) << "  DiffAgDeg = " << difference;
    // Within one measure the lists exclude each other, but an edge can appear under several
    // measures: a turn from 0.6 to 2.3 degrees differs by 1.7 and goes to difference1, least05 and
    // most1.
    if (difference > 0.1) (difference > 1 ? difference1 : difference > 0.5 ? difference05 : difference01).Append(edge);
    if (turn.least > 1) report.Edg(edge) << "  AgMinDeg  = " << turn.least;
    if (turn.least > 0.5) (turn.least > 1 ? least1 : least05).Append(edge);
    if (turn.most > 1) report.Edg(edge) << "  AgMaxDeg  = " << turn.most, most1.Append(edge);
  }
  ShowEdges("DbgEdgsChgmtCvx", changes, 15);
  ShowEdges("DbgEdgsDiffAg1Deg", difference1, 15);
  ShowEdges("DbgEdgsDiffAg0.5Deg", difference05, 17);
  ShowEdges("DbgEdgsDiffAg0.1Deg", difference01, 17);
  ShowEdges("DbgEdgsAgMinSup1Deg", least1, 15);
  ShowEdges("DbgEdgsAgMinSup0.5Deg", least05, 17);
  ShowEdges("DbgEdgsAgMaxSup1Deg", most1, 15);
}

void Imp::Analyse_Tgts() {
  Report report(_TraceLevel, "Analyse_Tgts");
  Edges edges;
  // A sphere is canonical but has no direction to compare.
  const auto hasAxis = [](ZavTopRmbFac* face) { return face->IsCanonical() && !face->IsSphere(); };
  for (ZavTopRmbEdg* edge : _Container->GetEdgs()) {
    if (edge->IsFreeBorder()) continue;
    const Turn turn(edge);
    // Kept are edges that come within 2.4 degrees of smooth somewhere and whose greatest turn lies
    // between 0.1 and 5 degrees.
    if (turn.least > 2.4 || turn.most < 0.1 || turn.most > 5 || !hasAxis(edge->GetFace(1)) ||
        !hasAxis(edge->GetFace(2)))
      continue;
    if (turn.most > 1) edges.Append(edge);
    if (turn.most > 0.5) report.Edg(edge) << "  AgMaxDeg  = " << turn.most;
    const double angle =
        edge->GetFace(1)->GetDirection().GetAngleTo(edge->GetFace(2)->GetDirection()) * ZavRadianToDegree;
    // An angle of 174 degrees folds to 6 and counts as parallel; 93 counts as perpendicular and is
    // written as -3. Anything that folds to between 10 and 80 adds no line.
    if (Folded(angle) < 10)
      report.Edg(edge) << "  Parallelisme    - Ag entre axes/normales         = " << Folded(angle);
    else if (std::abs(angle - 90) < 10)
      report.Edg(edge) << "  Perpendiculaire - Ag entre axes/normales -90 deg = " << 90 - angle;
  }
  ShowEdges("DbgTgtsAgMaxSup1Deg", edges, 15);
}

void Imp::Analyse_PpgA() {
  // All groups exist before the first one propagates; a group that is empty when its turn comes is
  // passed over.
  for (ZavTopRmbFac* face : _Container->GetFacs())
    if (face->HasAxis() && !face->IsMicro() && !face->IsIgnored()) _Container->CreatePpgA(face);
  for (ZavRmbPpgA* group : _Container->GetPpgAs())
    if (!group->IsEmpty()) group->Propagate();
  const Report report(_TraceLevel, "Analyse_PpgA", true);
  Faces faces;
  for (ZavRmbPpgA* group : _Container->GetPpgAs())
    if (group->IsValid()) faces.Append(group->GetFaces()), group->Analyse();
  ShowFaces("DbgBodyPpgA_Facs", {{faces, 7}});
}

void Imp::Analyse_FltB() {
  const Report report(_TraceLevel, "Analyse_FltB", true);
  for (ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid() && !fillet->GetSolidFaces().IsEmpty()) fillet->AnalyseRadii();
}

void Imp::Analyse_Deps() {
  const Report report(_TraceLevel, "Analyse_Deps", true);
  // Supports have to be linked first, as ComputeLevel derives the levels from them.
  for (ZavRmbFltB* fillet : _Container->GetFltBs())
    if (fillet->IsValid()) fillet->LinkSupportSpecs();
  const ZavListPtrZavSpcRmbFac& targets = _Container->GetSpcFacs();
  // Repeats until a pass sets no level. Targets listed as C, B, A, where C rests on B and B on A,
  // need three passes for levels 2, 1 and 0 and a fourth that finds nothing.
  for (bool found = true; found;) {
    found = false;
    // ComputeLevel stands before the || so that it is called for each target even once found is
    // true.
    for (ZavSpcRmbFac* target : targets) found = target->ComputeLevel() || found;
  }
  // One colour per level; the last entry takes level 7 and whatever is deeper.
  static constexpr int colors[] = {3, 8, 6, 5, 11, 12, 13, Uncoloured};
  std::vector<Colored> levels;
  int deepest = 0;
  for (const int color : colors) levels.push_back({{}, color});
  for (const ZavSpcRmbFac* target : targets) {
    // Targets in a cycle wait for each other and keep a negative level, as does whatever rests on
    // them.
    if (target->GetLevel() < 0) THROW(BadTopology);  // faces that rest on each other
    levels[std::min<std::size_t>(target->GetLevel(), levels.size() - 1)].faces.Append(target->GetFaces());
    deepest = std::max(deepest, target->GetLevel());
  }
  // Writes the notice once for each level from 7 to the deepest, so not at all if the deepest is
  // 6.
  for (int level = static_cast<int>(std::size(colors)) - 1; _ShowsBodies && level <= deepest; ++level)
    ZavHoxOutput::GetOut() << "\n\n" << std::string(22, ' ') << "PAS ASSEZ DE COULEURS DISPONIBLES\n\n";
  ShowFaces("DbgBodyDepOrder", levels);
}
