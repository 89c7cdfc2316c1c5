// Moves or erases a face of a solid, and tells what became of it.

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS_Vertex.hxx>
#include <array>
#include <cmath>
#include <cstdio>
#include <iostream>
#include <optional>

#include "SolidFiles.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDeclarativeOperator.h"
#include "ZavHostProcess.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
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

using WrongUse = std::invalid_argument;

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

const char* KindOf(const ZavFace& face) {
  switch (face.GetSurface()->GetCanonicalType()) {
    case ZavTypeId_Plane:
      return "plane";
    case ZavTypeId_Cylinder:
      return "cylinder";
    case ZavTypeId_Cone:
      return "cone";
    case ZavTypeId_Sphere:
      return "sphere";
    case ZavTypeId_Torus:
      return "torus";
    default:
      return "free-form";
  }
}

// The middle of the face, or another point where that lies in a hole.
ZavSurParam PlaceIn(const ZavFace& face) {
  const ZavSurParam middle = face.GetSurLimits().GetMiddle();
  return face.Locate(middle) < 0 ? middle : face.GetInnerParam();
}

void PrintFace(int number, const ZavBody& body, const ZavFace& face) {
  const ZavSurParam place = PlaceIn(face);
  const ZavMathPoint point = face.GetSurface()->EvalPoint(place);
  ZavMathVector normal;
  body.GetOutwardNormal(&face, place, normal);
  const auto plain = [](double value) { return std::abs(value) < 5e-7 ? 0. : value; };  // no -0.000000
  std::printf("face %d %s area %.4f at %.6f %.6f %.6f normal %.6f %.6f %.6f\n", number, KindOf(face), face.GetArea(),
              plain(point.GetX()), plain(point.GetY()), plain(point.GetZ()), plain(normal.GetX()), plain(normal.GetY()),
              plain(normal.GetZ()));
}

ZavListPtrZavFace FacesOf(const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  return faces;
}

ZavFace* NearestFace(const ZavBody& body, const gp_Pnt& point) {
  const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(point);
  ZavFace* nearest = nullptr;
  double least = HUGE_VAL;
  for (ZavFace* face : FacesOf(body)) {
    const double distance = BRepExtrema_DistShapeShape(vertex, ZavFaceOf(*face)).Value();
    if (distance < least - 1e-9) least = distance, nearest = face;
  }
  return nearest;
}

// What operators work on and answer with; bodies die with the factory.
struct Session {
  ZavGeoFactory factory;
  ZavTopData data;
};

ZavBody* ResultOf(ZavRiloShapeOperator& edit) {
  int status = 0;
  {
    const ZavHoxOutputCapture notes;  // of the library for its developers
    status = edit.Run();
  }
  if (edit.GetLastWarning()) std::cerr << "live_edit: " << edit.GetLastWarningText() << "\n";
  if (status == 0 && edit.GetResult()) return edit.GetResult();
  for (const ZavCell* cell : edit.GetLastErrorCells())
    if (const auto* face = dynamic_cast<const ZavFace*>(cell)) {
      const ZavMathPoint point = face->GetSurface()->EvalPoint(PlaceIn(*face));
      std::fprintf(stderr, "live_edit: refused because of the face at %.6f %.6f %.6f\n", point.GetX(), point.GetY(),
                   point.GetZ());
    }
  if (!edit.GetLastError()) throw std::runtime_error("the edit gave no solid");
  throw std::runtime_error(edit.GetLastError()->GetKey() + ": " + edit.GetLastErrorText());
}

ZavBody* WithFeatures(Session& session, ZavBody* body) {
  const std::unique_ptr<ZavTopOperator> recogniser(ZavCreateBRepToDRepOperator(&session.factory, &session.data, body));
  if (recogniser->Run() != 0) throw std::runtime_error("the features cannot be recognised");
  return recogniser->GetResult();
}

void PrintState(const char* when, Session& session, ZavBody* body) {
  ZavListPtrZavDeclarativeManifold features;
  WithFeatures(session, body)->GetLiveBody()->GetDeclarativeManifolds(features);
  int fillets = 0;
  for (ZavDeclarativeManifold* feature : features) fillets += feature->GetAsBoneFillet() != nullptr;
  std::printf("%s: volume %.4f faces %d fillets %d\n", when, body->GetVolume(), body->GetNbCells(2), fillets);
}

// Chamfers go where their neighbours are. One that was picked shall count as a plain face, which can move.
ZavBody* WithoutChamfer(Session& session, ZavBody* body, const ZavFace* face) {
  ZavBody* const live = WithFeatures(session, body);
  ZavDeclarativeManifold* feature = live->GetLiveBody()->GetDeclarativeManifold(face);
  if (!feature || !feature->GetAsBoneChamfer()) return live;
  const auto declaration = ZavCreateDeclarativeOperator(&session.factory, &session.data, live);
  declaration->IsNotAChamfer({feature});
  return ResultOf(*declaration);
}

ZavBody* Edited(Session& session, ZavBody* body, ZavFace* face, const Options& options) {
  if (options.erase) return ResultOf(*ZavCreateRiloShapeEraseFaceOpe(&session.factory, &session.data, body, {face}));
  const ZavMathTransformation move(ZavMathVector(options.move->X(), options.move->Y(), options.move->Z()));
  ZavBody* const live = WithoutChamfer(session, body, face);
  return ResultOf(*ZavCreateRiloShapeTransformFaceOpe(&session.factory, &session.data, live, {face}, move));
}

void Run(const Options& options) {
  for (const std::string& file : {options.file, options.out})
    if (!file.empty()) CheckSolidFile(file);
  Session session;
  ZavBody* const body = options.file.empty() ? BuiltInSolid(session.factory) : ReadSolid(session.factory, options.file);
  if (!options.face) {
    int number = 0;
    for (const ZavFace* face : FacesOf(*body)) PrintFace(++number, *body, *face);
    if (!options.out.empty()) WriteSolid(*body, options.out);
    return;
  }
  ZavBody* const result = Edited(session, body, NearestFace(*body, *options.face), options);
  bool valid = false;  // damaged files may hold edges that crash this check, too
  ZavSurvives([&] { valid = BRepCheck_Analyzer(ZavShapeOf(*result)).IsValid(); }, 60);
  if (valid && !options.out.empty()) WriteSolid(*result, options.out);

  PrintState("before", session, body);
  PrintState("after", session, result);
  std::printf("valid: %s\n", valid ? "yes" : "no");
  int number = 0;
  for (const ZavFace* face : FacesOf(*result))
    if (++number; !body->Contains(face)) PrintFace(number, *result, *face);
  if (!valid) throw std::runtime_error("the result is not sound");
}

}  // namespace

int main(int count, char** words) {
  ZavSurviveKernelCrashes();
  try {
    const Options options = Parse({words + 1, words + count});
    if (options.help)
      std::fputs(Usage, stdout);
    else
      Run(options);
    return 0;
  } catch (const std::invalid_argument& error) {
    std::cerr << "live_edit: " << error.what() << "\n" << Usage;
  } catch (const Standard_Failure& error) {
    std::cerr << "live_edit: " << error.GetMessageString() << "\n";
  } catch (const std::exception& error) {
    std::cerr << "live_edit: " << error.what() << "\n";
  }
  return 1;
}
