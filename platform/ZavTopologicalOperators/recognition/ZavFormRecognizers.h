#pragma once
#include <optional>

#include "ZavDeclarativeManifoldAgent.h"
#include "ZavFormRecognition.h"
#include "ZavMathDirection.h"

// Agents that find extruded and turned features and make groups of them. Not among the agents of a plain recognition.
// They read the body as it is, whatever was known of it before.
class ZavFormManifoldCreator : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  // What is known of the body already. Default: found anew.
  void SetRecognition(std::shared_ptr<ZavFormRecognition> recognition) { _Recognition = std::move(recognition); }

 protected:
  class Declarer;
  virtual void Declare(Declarer& declarer) const = 0;

 private:
  std::shared_ptr<ZavFormRecognition> _Recognition;
};

// Holes: bores with their steps and bottoms.
class ZavHoleManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 20; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  // Also those that are drilled over an edge, and the pieces of those that cross others as wide. Default: off.
  void SetFindCrossingHoles(bool find) { _FindsCrossing = find; }
  // All of them as they are drawn: in one piece, whatever crosses them. Default: off.
  void SetFindsDrilled(bool finds) { _FindsDrilled = finds; }
  // Where they begin, and how deep they are, as a table has it: on their axis. Default: all that they reach through.
  void SetMeasuresOnAxis(bool measures) { _MeasuresOnAxis = measures; }

 protected:
  void Declare(Declarer& declarer) const override;

 private:
  bool _FindsCrossing = false, _FindsDrilled = false, _MeasuresOnAxis = false;
};

// Pockets with two straight walls and round ends. Grooves that run out of the body are none.
class ZavSlotManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 20; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// Lettering and marks, embossed or engraved.
class ZavLogoRecognizer : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 20; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// Pads and pockets of any contour, and round bosses. With a direction the outer walls of the body along it instead: the
// body itself, or a part of it, as a pad.
class ZavPadPocketManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 21; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  void SetExtrusionDirection(const ZavMathDirection& direction) { _Direction = direction; }
  // Along a direction, too: what has its edges rounded all around, and the block from which the body was cut. Default:
  // both.
  void SetFindsRounded(bool finds) { _FindsRounded = finds; }
  void SetFindsStock(bool finds) { _FindsStock = finds; }
  // Without a direction: the straight legs of bent rods, and ribs. Default: they are no pads. What has leaning sides is
  // then told as one with a draft, or as an upright one with wedges.
  void SetFindsAttached(bool finds) { _FindsAttached = finds; }
  // What is nothing but holes that cross counts as a pocket. Default: it does.
  void SetFindsCrossingHoles(bool finds) { _FindsCrossingHoles = finds; }
  // Round pockets in which something stands, as the groove for a seal around a post. Default: they count as holes.
  void SetFindsRoundPockets(bool finds) { _FindsRoundPockets = finds; }
  // In place of all others: ribs of which one side goes on beside them, as the flanges of sheet metal at a corner do.
  void FindOnlyWiderRibs() { _FindsOnlyWiderRibs = true; }
  // Along a direction, in place of all others: pads, and pockets in them, that make the body up roughly whatever its
  // shape, as a stack of layers. Default: neither.
  void EnableSpecialPadRecognition() { _FindsSpecialPads = true; }
  void EnableSpecialPocketRecognition() { _FindsSpecialPockets = true; }

 protected:
  void Declare(Declarer& declarer) const override;

 private:
  void DeclareAlong(const ZavMathDirection& way, Declarer& declarer) const;
  void DeclareForms(Declarer& declarer) const;

  std::optional<ZavMathDirection> _Direction;
  bool _FindsRounded = true, _FindsStock = true, _FindsAttached = false, _FindsOnlyWiderRibs = false;
  bool _FindsCrossingHoles = true, _FindsRoundPockets = false;
  bool _FindsSpecialPads = false, _FindsSpecialPockets = false;
};

// What was cut right through, of any contour.
class ZavCutoutAdvancedRecognizer : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 20; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// Shafts and grooves: faces turned about one axis, wholly or in part. Holes are none.
class ZavShaftsAndGroovesManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 22; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// Slots, steps and bevels: what is open at a side.
class ZavNotchManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 23; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  // Each is as deep as its own walls, and the ground around a pad is none; a groove or step right across the body is
  // one, too. Default: they are cut from the block around the body, pads included, where no single pad explains it.
  void SetMeasuresWalls(bool measures) { _MeasuresWalls = measures; }

 protected:
  void Declare(Declarer& declarer) const override;

 private:
  bool _MeasuresWalls = false;
};

// What the others leave: single rounded and bevelled edges, and what was turned about an axis with flat sides around
// it.
class ZavSmallStepManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  void SetFindsStraight(bool finds) { _FindsStraight = finds; }  // on by default
  void SetFindsTurned(bool finds) { _FindsTurned = finds; }      // on by default

 protected:
  void Declare(Declarer& declarer) const override;

 private:
  bool _FindsStraight = true, _FindsTurned = true;
};

// The body as a stack of layers along its main direction, without holes and what leans, turns or crosses it: that comes
// off first and is left to others. Nothing where it cannot.
class ZavStackManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// The whole body as it looks along one direction: extrusions up to its faces, and cuts. Nothing where it takes too
// many.
class ZavReliefManifoldCreator : public ZavFormManifoldCreator {
 public:
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 protected:
  void Declare(Declarer& declarer) const override;
};

// What takes another body, which is nearly this one, to it, extruded or turned.
class ZavDifferenceManifoldCreator : public ZavFormManifoldCreator {
 public:
  explicit ZavDifferenceManifoldCreator(const ZavBody& other) : _Other(other) {}
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  void SetFindsTurned(bool finds) { _FindsTurned = finds; }        // on by default
  void SetFindsFreeForms(bool finds) { _FindsFreeForms = finds; }  // these alone

 protected:
  void Declare(Declarer& declarer) const override;

 private:
  const ZavBody& _Other;
  bool _FindsTurned = true, _FindsFreeForms = false;
};
