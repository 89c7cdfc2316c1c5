#include "SolidFiles.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <STEPControl_Reader.hxx>
#include <STEPControl_Writer.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <stdexcept>

#include "ZavHostProcess.h"

static bool IsStep(const std::string& file) {
  return std::filesystem::path(file).extension() != ".brep";
}

void CheckSolidFile(const std::string& file) {
  const std::string kind = std::filesystem::path(file).extension();
  if (kind != ".step" && kind != ".stp" && kind != ".brep")
    throw std::invalid_argument("a .step, .stp or .brep file expected: " + file);
}

// The kernel's chatter does not belong on our output.
static void SilenceKernel() {
  Message::DefaultMessenger()->ChangePrinters().Clear();
}

static bool Succeeds(const std::function<bool()>& work) {
  try {
    return work();
  } catch (const std::exception&) {
  } catch (const Standard_Failure&) {
  }
  return false;
}

ZavBody* ReadSolid(ZavGeoFactory& factory, const std::string& file) {
  CheckSolidFile(file);
  SilenceKernel();
  TopoDS_Shape shape;
  bool isRead = false;
  const auto read = [&] {
    if (IsStep(file)) {
      STEPControl_Reader reader;
      isRead = reader.ReadFile(file.c_str()) == IFSelect_RetDone;
      if (isRead) reader.TransferRoots(), shape = reader.OneShape();  // crashes where a file lacks lines
    } else {  // a file that ends too early leaves a shape all the same
      std::ifstream stream(file);
      BRepTools::Read(shape, stream, BRep_Builder());
      isRead = stream && !shape.IsNull();
    }
  };
  std::error_code unknownSize;
  const double patience = 5 + std::filesystem::file_size(file, unknownSize) / 1e6;  // a sound file takes a tenth of it
  if (!Succeeds([&] { return ZavSurvives(read, patience) && isRead; })) throw std::runtime_error("cannot read " + file);
  return ZavSolidBodyOf(factory, shape);
}

// The writers do not tell when the disk is full.
static bool EndsWith(const std::string& file, const std::string& end) {
  std::ifstream stream(file, std::ios::binary | std::ios::ate);
  const std::streamoff size = stream ? std::streamoff(stream.tellg()) : 0, last = std::min<std::streamoff>(size, 100);
  std::string found(static_cast<size_t>(last), ' ');
  stream.seekg(size - last).read(found.data(), last);
  return found.find(end) != std::string::npos;
}

void WriteSolid(const ZavBody& body, const std::string& file) {
  CheckSolidFile(file);
  SilenceKernel();
  const TopoDS_Shape shape = ZavWholeShapeOf(body);
  const auto write = [&] {
    if (IsStep(file)) {
      STEPControl_Writer writer;
      return writer.Transfer(shape, STEPControl_AsIs) == IFSelect_RetDone &&
             writer.Write(file.c_str()) == IFSelect_RetDone && EndsWith(file, "END-ISO-10303-21;");
    }
    std::ofstream stream(file, std::ios::binary);
    BRepTools::Write(shape, stream);
    stream.close();
    return stream.good();
  };
  if (!Succeeds(write)) throw std::runtime_error("cannot write " + file);
}

TopoDS_Shape WithRoundEdge(const TopoDS_Shape& solid, double x, double y, double radius) {
  BRepFilletAPI_MakeFillet fillet(solid);
  const auto isThere = [&](const TopoDS_Vertex& end) {
    const gp_Pnt point = BRep_Tool::Pnt(end);
    return std::hypot(point.X() - x, point.Y() - y) < 1e-3;
  };
  for (TopExp_Explorer each(solid, TopAbs_EDGE); each.More(); each.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(each.Current());
    if (isThere(TopExp::FirstVertex(edge)) && isThere(TopExp::LastVertex(edge)) && fillet.Contour(edge) == 0)
      fillet.Add(radius, edge);
  }
  return fillet.Shape();
}

ZavBody* BuiltInSolid(ZavGeoFactory& factory) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(100, 60, 40).Solid();
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(50, 30, -1), gp::DZ()), 8, 42).Solid();
  return ZavSolidBodyOf(factory, WithRoundEdge(BRepAlgoAPI_Cut(block, pin).Shape(), 100, 0, 5));
}
