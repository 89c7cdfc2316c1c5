#pragma once
#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavHoxOutput;
class ZavMathStream;

// What a ribbon does with the closed gaps that it leaves.
enum ZavDynReconfigFill { ZavDynNoFilling = 0, ZavDynC1SingleFaceFilling = 1 };

// The wish for one fillet or chamfer: on which edges, how large. Plain data; an operator builds it.
class ZavDynFilletRibbon : public ZavHoxVirtual {
 public:
  static constexpr short EdgeFillet = 1, Chamfer = 4;
  static constexpr short StreamLevel = 1;  // of the records that are written
  virtual short GetType() const = 0;
  virtual const ZavListPtrZavEdge& GetInputEdges() const = 0;  // that it takes the place of

  // Set once a replicated ribbon has taken over new values, so that it takes them over once.
  bool GetIsUpdated() const { return _IsUpdated; }
  void SetIsUpdated(bool updated) { _IsUpdated = updated; }
  // A replicated ribbon of which nothing is left where it is, for the time being. Operators leave it out.
  bool GetIsVanished() const { return _IsVanished; }
  void SetIsVanished(bool vanished) { _IsVanished = vanished; }
  ZavDynReconfigFill GetReconfigFillFunction() const { return _Fill; }
  void SetReconfigFillFunction(ZavDynReconfigFill fill, bool = true) { _Fill = fill; }

  virtual void Dump(ZavHoxOutput& output) const = 0;
  // A record of its own. Lengths read are multiplied by the scale.
  virtual void Stream(const ZavGeoFactory* factory, ZavMathStream& stream, int level) const = 0;
  virtual void UnStream(const ZavGeoFactory& factory, ZavMathStream& stream, int level, double scale = 1) = 0;

 private:
  bool _IsUpdated = false, _IsVanished = false;
  ZavDynReconfigFill _Fill = ZavDynNoFilling;
};
