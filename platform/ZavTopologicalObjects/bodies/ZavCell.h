#pragma once
#include "ZavCurve.h"
#include "ZavListPtr.h"
#include "ZavSurface.h"

class ZavBody;
class ZavDomain;
class ZavEdge;
class ZavFace;
class ZavMathBox;
class ZavVertex;

using ZavListPtrZavCell = ZavListPtr<class ZavCell>;
using ZavListPtrZavFace = ZavListPtr<ZavFace>;
using ZavListPtrZavEdge = ZavListPtr<ZavEdge>;
using ZavListPtrZavVertex = ZavListPtr<ZavVertex>;

// A vertex, edge, face or volume. The same object may lie in several bodies; an operation that leaves a cell alone
// hands back the same object, so comparing pointers tells what changed. No face and no edge is closed, and no edge lies
// twice on one face: a full circle is two edges, a full cylinder two faces on one surface.
class ZavCell : public ZavGeometry {
 public:
  static constexpr int TypeId = ZavTypeId_Cell;
  struct Kernel;  // the kernel's shape

  ~ZavCell() override;

  virtual int GetDimension() const = 0;  // 0 vertex, 1 edge, 2 face, 3 volume
  // Appends the cells of a lower dimension that bound it, each once; the edges of a face in loop order, outer first.
  void GetCells(int dimension, ZavListPtrZavCell& cells) const;
  // Cells of the next dimension around it in a body: an edge of a closed solid bounds two faces, a free edge one.
  int GetBoundedCells(const ZavBody* body, ZavListPtrZavCell& cells) const;
  void GetBoundedDomains(const ZavBody* body, ZavListPtr<ZavDomain>& domains) const;
  ZavMathBox GetBoundingBox() const;
  // From where to where it reaches along a direction, as distances from the origin. False when the cell is gone.
  bool GetExtentAlong(const ZavMathDirection& direction, double& from, double& to) const;
  // False once every body that held it is removed.
  bool IsAlive() const;

  ZavVertex* GetAsVertex();
  ZavEdge* GetAsEdge();
  ZavFace* GetAsFace();

  const Kernel& GetKernel() const { return *_Kernel; }
  Kernel& GetKernel() { return *_Kernel; }

 protected:
  ZavCell(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);

 private:
  std::unique_ptr<Kernel> _Kernel;
};

class ZavVertex : public ZavCell {
 public:
  static constexpr int TypeId = ZavTypeId_Vertex;
  ZavVertex(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  int GetType() const override { return TypeId; }
  int GetDimension() const override { return 0; }
  ZavMathPoint GetPoint() const;
};

class ZavEdge : public ZavCell {
 public:
  static constexpr int TypeId = ZavTypeId_Edge;
  ZavEdge(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  int GetType() const override { return TypeId; }
  int GetDimension() const override { return 1; }

  ZavVertex* GetStartVertex() const;
  ZavVertex* GetEndVertex() const;
  void GetExtremities(ZavVertex*& start, ZavVertex*& end) const { start = GetStartVertex(), end = GetEndVertex(); }
  // The edge runs along its curve (1) or against it (-1).
  ZavCurve* GetCurve(short* orientation = nullptr) const;
  ZavCrvLimits GetLimits() const;  // of the curve, low before high
  double GetLength() const;

  ZavMathPoint GetPointAt(double curveParameter) const;
  ZavMathPoint GetMiddlePoint() const;
  double GetParamOfVertex(const ZavVertex* vertex) const;
  // Along the edge, from start to end; unit length. False where the curve is degenerate.
  bool GetTangentAt(double curveParameter, ZavMathVector& tangent) const;
  bool GetTangentAtVertex(const ZavVertex* vertex, ZavMathVector& tangent) const;
  // How the edge runs in a face's loop: 1, -1, or 2 when it does not bound the face.
  short GetOrientationOn(const ZavFace* face) const;
  // Surface parameters of a point of the edge. False when the edge does not lie on the face.
  bool GetParamOnFace(const ZavFace* face, double curveParameter, ZavSurParam& at) const;
  // 1 or 2 when the edge is an isoparametric line of the face's surface (u or v constant), else 0.
  int GetIsoDirection(const ZavFace* face) const;
};

class ZavFace : public ZavCell {
 public:
  static constexpr int TypeId = ZavTypeId_Face;
  ZavFace(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  int GetType() const override { return TypeId; }
  int GetDimension() const override { return 2; }

  // The face's normal runs with the surface's (1) or against it (-1).
  ZavSurface* GetSurface(short* orientation = nullptr) const;
  ZavSurLimits GetSurLimits() const;  // parameter box of the face
  ZavSurParam GetInnerParam() const;  // strictly inside the material, never in a hole
  ZavMathPoint GetInnerPoint() const;
  // Of the face as it is oriented itself; in a body ask ZavBody::GetOutwardNormal.
  bool EvalNormal(const ZavSurParam& at, ZavMathVector& normal) const;
  double GetArea() const;
  // At the origin, along its longest side and its normal: what is measured along them is the same in a turned solid.
  ZavMathAxis GetAxes() const;

  int GetNbLoops() const;
  // Loop 1 is the outer one; edges in running order, appended to the list.
  void GetLoopEdges(int loop, ZavListPtrZavEdge& edges) const;
  int GetLoopOf(const ZavEdge* edge) const;  // 0 when the edge does not bound the face
  // -1 inside, 1 outside, 0 on the border.
  int Locate(const ZavSurParam& at) const;
  int Locate(const ZavMathPoint& point) const;
};

class ZavVolume : public ZavCell {
 public:
  static constexpr int TypeId = ZavTypeId_Volume;
  ZavVolume(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel);
  int GetType() const override { return TypeId; }
  int GetDimension() const override { return 3; }
  double GetVolume() const;
};
