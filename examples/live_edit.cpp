// Moves one face of a solid and tells what became of it. See --help.

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <STEPControl_Reader.hxx>
#include <STEPControl_Writer.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <optional>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "CrashGuard.h"
#include "FeaturesKernel.h"
#include "NormalFormKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavDRepBehavior.h"
#include "ZavDeclarativeOperator.h"
#include "ZavError.h"
#include "ZavHostProcess.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopData.h"

namespace {

const char* Usage =
    "live_edit [FILE] [--face X,Y,Z (--move DX,DY,DZ | --erase)] [--out FILE]\n"
    "\n"
    "Opens a .step, .stp or .brep solid; without FILE, a built-in one. Without an edit it lists the faces. With one "
    "it\n"
    "takes the face nearest to the point, moves or erases it, and tells what became of the solid.\n";

struct Options {
  std::string file, out;
  std::optional<gp_Pnt> face;
  std::optional<gp_Vec> move;
  bool erase = false, help = false;
};

struct WrongUse : std::runtime_error {
  using std::runtime_error::runtime_error;
};

std::array<double, 3> ThreeNumbers(const std::string& text) {
  std::array<double, 3> n{};
  char rest = 0;
  if (std::sscanf(text.c_str(), "%lf,%lf,%lf%c", &n[0], &n[1], &n[2], &rest) != 3 || !std::isfinite(n[0] + n[1] + n[2]))
    throw WrongUse("three numbers with commas between them expected, not '" + text + "'");
  return n;
}

Options Parse(const std::vector<std::string>& words) {
  Options options;
  for (size_t i = 0; i < words.size(); i++) {
    const std::string& word = words[i];
    const auto value = [&]() -> const std::string& {
      if (++i == words.size()) throw WrongUse(word + " needs a value");
      return words[i];
    };
    if (word == "--help")
      options.help = true;
    else if (word == "--erase")
      options.erase = true;
    else if (word == "--out")
      options.out = value();
    else if (word == "--face") {
      auto [x, y, z] = ThreeNumbers(value());
      options.face = gp_Pnt(x, y, z);
    } else if (word == "--move") {
      auto [x, y, z] = ThreeNumbers(value());
      options.move = gp_Vec(x, y, z);
    } else if (word.starts_with("--") || !options.file.empty())
      throw WrongUse("unknown argument '" + word + "'");
    else
      options.file = word;
  }
  if (options.face.has_value() != (options.move || options.erase) || (options.move && options.erase))
    throw WrongUse("--face goes with either --move or --erase");
  return options;
}

bool IsStep(const std::string& file) {
  const std::string kind = std::filesystem::path(file).extension();
  if (kind != ".step" && kind != ".stp" && kind != ".brep")
    throw WrongUse("a .step, .stp or .brep file expected: " + file);
  return kind != ".brep";
}

TopoDS_Shape Read(const std::string& file) {
  const bool isStep = IsStep(file);
  STEPControl_Reader reader;
  TopoDS_Shape shape;
  bool isRead = false;
  const auto read = [&] {
    isRead = isStep ? reader.ReadFile(file.c_str()) == IFSelect_RetDone
                    : BRepTools::Read(shape, file.c_str(), BRep_Builder());
  };
  // Damaged files crash the kernel's readers or keep them for ever; a sound one takes a tenth of this.
  std::error_code unknownSize;
  const double patience = 5 + std::filesystem::file_size(file, unknownSize) / 1e6;
  try {
    isRead = SurvivesCrash(read, patience) && isRead;
  } catch (const std::exception&) {
    isRead = false;
  } catch (const Standard_Failure&) {
    isRead = false;
  }
  if (!isRead) throw KernelFailure("cannot read " + file);
  if (isStep) {
    reader.TransferRoots();
    shape = reader.OneShape();
  }
  return ToSolid(shape).shape;
}

void Write(const TopoDS_Shape& solid, const std::string& file) {
  bool done = false;
  if (IsStep(file)) {
    STEPControl_Writer writer;
    done =
        writer.Transfer(solid, STEPControl_AsIs) == IFSelect_RetDone && writer.Write(file.c_str()) == IFSelect_RetDone;
  } else {
    done = BRepTools::Write(solid, file.c_str());
  }
  if (!done) throw KernelFailure("cannot write " + file);
}

// 100 x 60 x 40 with a hole of radius 8 along its height; the upright edge at x = 100, y = 0 is rounded at 5.
TopoDS_Shape BuiltIn() {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(100, 60, 40).Solid();
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(50, 30, -1), gp::DZ()), 8, 42).Solid();
  const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, block, pin).shape;
  for (TopExp_Explorer edge(drilled, TopAbs_EDGE); edge.More(); edge.Next())
    if (MiddlePoint(TopoDS::Edge(edge.Current())).Distance({100, 0, 20}) < 1e-6)
      return Fillet(drilled, {{{TopoDS::Edge(edge.Current())}, 5}}).shape;
  throw KernelFailure("the built-in solid has no such edge");
}

const char* NameOf(SurfaceKind kind) {
  switch (kind) {
    case SurfaceKind::Plane:
      return "plane";
    case SurfaceKind::Cylinder:
      return "cylinder";
    case SurfaceKind::Cone:
      return "cone";
    case SurfaceKind::Sphere:
      return "sphere";
    case SurfaceKind::Torus:
      return "torus";
    default:
      return "free-form";
  }
}

// The middle of the face, or another point where that lies in a hole.
gp_Pnt2d PlaceIn(const TopoDS_Face& face) {
  double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  const gp_Pnt2d middle((u1 + u2) / 2, (v1 + v2) / 2);
  return LocateInFace(face, middle) < 0 ? middle : InnerParameter(face);
}

void PrintFace(int number, const TopoDS_Face& face) {
  const gp_Pnt2d place = PlaceIn(face);
  const gp_Pnt point = PointAt(face, place);
  const gp_Dir normal = OutwardNormal(face, place);
  const auto plain = [](double value) { return std::abs(value) < 5e-7 ? 0. : value; };  // no -0.000000
  std::printf("face %d %s area %.4f at %.6f %.6f %.6f normal %.6f %.6f %.6f\n", number, NameOf(FormOf(face).kind),
              MeasureArea(face).amount, plain(point.X()), plain(point.Y()), plain(point.Z()), plain(normal.X()),
              plain(normal.Y()), plain(normal.Z()));
}

void PrintState(const char* when, const TopoDS_Shape& solid) {
  const FaceGraph graph(solid);
  std::printf("%s: volume %.4f faces %d fillets %zu\n", when, MeasureVolume(solid).amount, graph.NbFaces(),
              RecogniseFillets(graph).ribbons.size());
}

TopoDS_Face NearestFace(const FaceGraph& graph, const gp_Pnt& point) {
  const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(point);
  int nearest = 0;
  double least = RealLast();
  for (int i = 0; i < graph.NbFaces(); i++) {
    const double distance = BRepExtrema_DistShapeShape(vertex, graph.Face(i)).Value();
    if (distance < least - 1e-9) least = distance, nearest = i;
  }
  return graph.Face(nearest);
}

// What operators work on and answer with; bodies die with the factory.
struct Session {
  ZavSoftwareConfiguration configuration;
  ZavDRepBehavior behavior{nullptr, ZavDRepBehavior::DirectEditing};  // fillets and chamfers are kept
  ZavGeoFactory factory;
  ZavHoxJournalList journal{&configuration};
  ZavTopData data{&configuration, &journal};
};

ZavBody* ResultOf(ZavRiloShapeOperator& edit, Session& session) {
  edit.SetDRepBehavior(&session.behavior);
  int status = 0;
  {
    const ZavHoxOutputCapture notes;  // of the library for its developers
    status = edit.Run();
  }
  if (edit.GetLastWarning()) std::cerr << "live_edit: " << edit.GetLastWarningText() << "\n";
  if (status == 0 && edit.GetResult()) return edit.GetResult();
  for (const ZavCell* cell : edit.GetLastErrorCells())
    if (const auto* face = dynamic_cast<const ZavFace*>(cell)) {
      const TopoDS_Face culprit = ZavFaceOf(*face);
      const gp_Pnt point = PointAt(culprit, PlaceIn(culprit));
      std::fprintf(stderr, "live_edit: refused because of the face at %.6f %.6f %.6f\n", point.X(), point.Y(),
                   point.Z());
    }
  if (!edit.GetLastError()) throw std::runtime_error("the edit gave no solid");
  throw std::runtime_error(edit.GetLastError()->GetKey() + ": " + edit.GetLastErrorText());
}

// Chamfers go where their neighbours are. Those that were picked shall count as plain faces, which can move.
ZavBody* WithoutChamfers(Session& session, ZavBody* body, const ZavListPtrZavFace& faces) {
  const std::unique_ptr<ZavTopOperator> recogniser(ZavCreateBRepToDRepOperator(&session.factory, &session.data, body));
  recogniser->SetDRepBehavior(&session.behavior);
  if (recogniser->Run() != 0) throw std::runtime_error("the features cannot be recognised");
  ZavBody* const live = recogniser->GetResult();
  ZavListPtrZavDeclarativeManifold chamfers;
  for (const ZavFace* face : faces)
    if (ZavDeclarativeManifold* feature = live->GetLiveBody()->GetDeclarativeManifold(face);
        feature && feature->IsATypeOf(ZavTypeId_BoneChamfer))
      chamfers.AppendIfAbsent(feature);
  if (chamfers.IsEmpty()) return live;
  const auto declaration = ZavCreateDeclarativeOperator(&session.factory, session.data, live);
  declaration->IsNotAChamfer(chamfers);
  return ResultOf(*declaration, session);
}

ZavBody* Edited(Session& session, ZavBody* body, const std::vector<TopoDS_Face>& picked, const Options& options) {
  ZavListPtrZavFace faces;
  for (const TopoDS_Face& face : picked) faces.Append(ZavCellOf(session.factory, face)->GetAsFace());
  if (options.erase)
    return ResultOf(*ZavCreateRiloShapeEraseFaceOpe(&session.factory, &session.data, body, faces), session);
  const ZavMathTransformation move(ZavMathVector(options.move->X(), options.move->Y(), options.move->Z()));
  ZavBody* const live = WithoutChamfers(session, body, faces);
  return ResultOf(*ZavCreateRiloShapeTransformFaceOpe(&session.factory, &session.data, live, faces, move), session);
}

void Run(const Options& options) {
  Session session;
  ZavBody* const body = ZavBodyOf(session.factory, options.file.empty() ? BuiltIn() : Read(options.file));
  const TopoDS_Shape& solid = ZavShapeOf(*body);
  const FaceGraph graph(solid);
  if (!options.face) {
    for (int i = 0; i < graph.NbFaces(); i++) PrintFace(i + 1, graph.Face(i));
    if (!options.out.empty()) Write(ZavWholeShapeOf(*body), options.out);
    return;
  }
  const std::vector<TopoDS_Face> picked = ContinuedFace(graph, NearestFace(graph, *options.face));
  const ZavBody& edited = *Edited(session, body, picked, options);
  const TopoDS_Shape& result = ZavShapeOf(edited);
  bool valid = false;  // damaged files may hold edges that crash this check, too
  SurvivesCrash([&] { valid = BRepCheck_Analyzer(result).IsValid(); });
  if (valid && !options.out.empty()) Write(ZavWholeShapeOf(edited), options.out);

  PrintState("before", solid);
  PrintState("after", result);
  std::printf("valid: %s\n", valid ? "yes" : "no");
  const FaceGraph after(result);
  for (int i = 0; i < after.NbFaces(); i++)
    if (graph.FindFace(after.Face(i)) < 0) PrintFace(i + 1, after.Face(i));
  if (!valid) throw std::runtime_error("the result is not sound");
}

}  // namespace

int main(int count, char** words) {
  ZavSurviveKernelCrashes();
  try {
    Message::DefaultMessenger()->ChangePrinters().Clear();  // the kernel's chatter does not belong on our output
    const Options options = Parse({words + 1, words + count});
    if (options.help)
      std::fputs(Usage, stdout);
    else
      Run(options);
    return 0;
  } catch (const WrongUse& error) {
    std::cerr << "live_edit: " << error.what() << "\n" << Usage;
  } catch (const Standard_Failure& error) {
    std::cerr << "live_edit: " << error.GetMessageString() << "\n";
  } catch (const std::exception& error) {
    std::cerr << "live_edit: " << error.what() << "\n";
  }
  return 1;
}
