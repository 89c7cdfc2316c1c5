#pragma once
#include <optional>

#include "SharedPtr.h"
#include "ZavManifold.h"

// The line along which a ribbon runs, given by what it runs between and by what cuts it off at its ends.
class ZavHEdge : public ZavCounted {
 public:
  ZavHEdge(const ZavListPtrZavCellManifold& firstSide, const ZavListPtrZavCellManifold& secondSide,
           const ZavListPtrZavCellManifold& relimiting)
      : _FirstSide(firstSide), _SecondSide(secondSide), _Relimiting(relimiting) {}

  const ZavListPtrZavCellManifold& GetFirstSide() const { return _FirstSide; }
  const ZavListPtrZavCellManifold& GetSecondSide() const { return _SecondSide; }
  const ZavListPtrZavCellManifold& GetRelimiting() const { return _Relimiting; }

 private:
  ZavListPtrZavCellManifold _FirstSide, _SecondSide, _Relimiting;
};

// A place along a ribbon that survives edits: not a point, but how to find it on the ribbon as it is now. Counted: a
// maker releases what it does not use.
class ZavHVertex : public ZavCounted {
 public:
  // A share of the length, a distance from an end, or where some manifolds meet.
  enum Kind { Ratio, Distance, Intersection };

  virtual Kind GetKind() const = 0;
  virtual SharedPtr<ZavHVertex> Clone() const = 0;

  // Where it was when it was made; for display, and to tell which end of the ribbon it counts from.
  bool GetPosition(ZavMathPoint& position) const {
    if (_Position) position = *_Position;
    return _Position.has_value();
  }
  void SetPosition(const ZavMathPoint& position) { _Position = position; }

 private:
  std::optional<ZavMathPoint> _Position;
};

// Counted from one end of the ribbon: direction 1 from its start, -1 from its end; or from another place on it.
class ZavMeasuredHVertex : public ZavHVertex {
 public:
  ZavMeasuredHVertex(ZavHEdge* along, double value, int direction, ZavHVertex* reference)
      : _Along(along), _Reference(reference), _Value(value), _Direction(direction < 0 ? -1 : 1) {}

  ZavHEdge* GetHEdge() const { return _Along.get(); }
  ZavHVertex* GetReference() const { return _Reference.get(); }  // null: an end
  int GetDirection() const { return _Direction; }
  double GetValue() const { return _Value; }
  void SetValue(double value) { _Value = value; }

 private:
  SharedPtr<ZavHEdge> _Along;
  SharedPtr<ZavHVertex> _Reference;
  double _Value;
  int _Direction;
};

class ZavRatioHVertex : public ZavMeasuredHVertex {
 public:
  using ZavMeasuredHVertex::ZavMeasuredHVertex;
  Kind GetKind() const override { return Ratio; }
  SharedPtr<ZavHVertex> Clone() const override { return SharedPtr<ZavHVertex>::Take(new ZavRatioHVertex(*this)); }
};

class ZavDistanceHVertex : public ZavMeasuredHVertex {
 public:
  using ZavMeasuredHVertex::ZavMeasuredHVertex;
  Kind GetKind() const override { return Distance; }
  SharedPtr<ZavHVertex> Clone() const override { return SharedPtr<ZavHVertex>::Take(new ZavDistanceHVertex(*this)); }
};

class ZavIntersectionHVertex : public ZavHVertex {
 public:
  explicit ZavIntersectionHVertex(std::vector<ZavListPtrZavCellManifold> meeting) : _Meeting(std::move(meeting)) {}
  Kind GetKind() const override { return Intersection; }
  SharedPtr<ZavHVertex> Clone() const override {
    return SharedPtr<ZavHVertex>::Take(new ZavIntersectionHVertex(*this));
  }
  const std::vector<ZavListPtrZavCellManifold>& GetMeeting() const { return _Meeting; }

 private:
  std::vector<ZavListPtrZavCellManifold> _Meeting;
};
