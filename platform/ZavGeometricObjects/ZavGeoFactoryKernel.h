#pragma once
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopTools_DataMapOfShapeListOfShape.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <array>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "HopelessGaps.h"
#include "KnownForms.h"
#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavListPtrTypes.h"

class ZavOffsetReference;

// What a factory holds: the registry of tags, and which cell stands for which shape of the kernel. Shapes carry no
// location of their own here, so the kernel's shared part of a shape tells it from all others.
struct ZavGeoFactory::Kernel {
  Kernel(ZavGeoFactory& owner, double resolution);
  ~Kernel();

  unsigned long Register(ZavGeometry* object, unsigned long tag);
  void Unregister(unsigned long tag);
  ZavGeometry* Find(unsigned long tag) const;

  // Between the two, objects made without a tag get none and wait for the one that they had when they were written.
  void BeginReading();
  void SetTag(ZavGeometry* object, unsigned long tag);
  bool EndReading(unsigned long last);  // false when tags are missing or used twice

  // Makes an object that lives as long as the factory.
  template <class T, class... Arguments>
  T* Create(Arguments&&... arguments) {
    return CreateWithTag<T>(0, std::forward<Arguments>(arguments)...);
  }
  template <class T, class... Arguments>
  T* CreateWithTag(unsigned long tag, Arguments&&... arguments) {
    auto object = std::make_unique<T>(&factory, tag, std::forward<Arguments>(arguments)...);
    T* created = object.get();
    owned.push_back(std::move(object));
    return created;
  }

  ZavCell* CellOf(const TopoDS_Shape& shape);  // null for degenerate edges and for what is no cell
  // All that stand for a part of a caller's shape: two for a whole round face. None for one that never came in.
  std::vector<ZavCell*> FindCells(const TopoDS_Shape& part) const;
  ZavCell* MakeCell(const TopoDS_Shape& shape, unsigned long tag);
  // What faces and edges lie on. Simple surfaces with exactly the same values are one, since the kernel copies them
  // when it cuts a face.
  ZavSurface* SurfaceOf(Handle(Geom_Surface) surface);
  using SurfaceKey = std::array<double, 15>;
  static SurfaceKey KeyOf(const Handle(Geom_Surface) & surface);
  ZavCurve* CurveOf(const Handle(Geom_Curve) & curve);
  // For callers, who may remove them again.
  ZavSurface* NewSurface(const Handle(Geom_Surface) & surface);
  ZavCurve* NewCurve(const Handle(Geom_Curve) & curve);

  // One more or one less body uses the cell. The last one takes its geometry away.
  static void Use(ZavCell& cell);
  void Release(ZavCell& cell);

  // A number that no cell of any factory was marked with before.
  static unsigned long NextMark();

  struct Entry {
    unsigned long tag;
    ZavGeometry* object;
  };

  ZavGeoFactory& factory;
  std::shared_ptr<const char> alive = std::make_shared<const char>();  // for who may outlive it; gone before the rest
  std::map<unsigned long, ZavOffsetReference*> offsetReferences;       // by the tags of their bodies
  ZavTolerance tolerance;
  unsigned long lastTag = 0;
  bool reading = false;
  double readScale = 1;         // by which everything grows that is read, features as well as shapes
  std::vector<Entry> registry;  // by tag; the object is null once it is out
  std::vector<std::unique_ptr<ZavGeometry>> owned;
  std::unordered_map<const TopoDS_TShape*, ZavCell*> cells;
  TopTools_DataMapOfShapeListOfShape settled;  // what stands for parts of callers' shapes that were brought into order
  TopTools_DataMapOfShapeShape given;          // and back: the flat faces that callers know
  KnownForms forms;                            // of whole solids
  std::map<SurfaceKey, ZavSurface*> surfaces;
  std::unordered_map<const Geom_Curve*, ZavCurve*> curves;
  HopelessGaps hopelessGaps;  // in its solids
  ZavListPtrZavBody leftOutOfRecords;
};
