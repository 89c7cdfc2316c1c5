#pragma once
#include <string>
#include <vector>

#include "HRESULT.h"
#include "ZavMathDirection.h"

class ZavHoxOutput;
class ZavJexJsonObject;
class ZavJexJsonParser;
class ZavOperatorRecord;

// One condition of a filter in all the forms that it is kept and shown in. A condition that is off has no text, and no
// line in a script.
class ZavDefeatureCriterion {
 public:
  virtual ~ZavDefeatureCriterion() = default;
  virtual HRESULT AddTo(ZavJexJsonObject& document) const = 0;
  // `whole`: the document must also hold the values of conditions that are off.
  virtual HRESULT ReadFrom(const ZavJexJsonParser& document, bool whole) = 0;
  virtual void Exchange(ZavOperatorRecord& record) = 0;
  virtual std::string ToString() const = 0;
  virtual const char* GetJoint() const { return " AND "; }  // between its text and the one before
  virtual void Dump(ZavHoxOutput& output) const = 0;
};

class ZavDefeatureInterval : public ZavDefeatureCriterion {
 public:
  // Named in documents "FilletRadius", in scripts "FILLET_RADIUS", in texts "radius". Only lengths, in mm, grow with a
  // record that is enlarged; older records than `since` lack it.
  ZavDefeatureInterval(const char* key, const char* script, const char* value, const char* unit, short since = 0)
      : _Key(key), _Script(script), _Value(value), _Unit(unit), _Since(since) {}

  void Set(double least, double greatest) { _On = true, _Least = least, _Greatest = greatest; }
  bool Get(double& least, double& greatest) const;  // false, and nothing changed, when it is off
  bool IsOn() const { return _On; }
  // Whether all from `least` to `greatest` lies in it; true when it is off.
  bool Holds(double least, double greatest, double tolerance) const;

  HRESULT AddTo(ZavJexJsonObject& document) const override;
  HRESULT ReadFrom(const ZavJexJsonParser& document, bool whole) override;
  void Exchange(ZavOperatorRecord& record) override;
  std::string ToString() const override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  bool IsLength() const { return _Unit == std::string("mm"); }

  const char *_Key, *_Script, *_Value, *_Unit;
  short _Since;
  bool _On = false;
  double _Least = 0, _Greatest = 0;
};

// Leaves out features on both sides of a wall, up to some thickness.
class ZavDefeatureWallCriterion : public ZavDefeatureCriterion {
 public:
  struct Names {
    const char* key;     // "FilterOutWallFilletPairs"
    const char* script;  // "FILTER_OUT_WALL_FILLET_PAIRS"
    short since;
    const char* thicknessScript;  // a line of its own; null: on the same line
  };
  explicit ZavDefeatureWallCriterion(const Names& names) : _Names(names) {}

  void Set(const double* maxThickness);
  bool IsOn() const { return _On; }
  bool Get(bool& hasMax, double& maxThickness) const;  // false when it is off

  HRESULT AddTo(ZavJexJsonObject& document) const override;
  HRESULT ReadFrom(const ZavJexJsonParser& document, bool whole) override;
  void Exchange(ZavOperatorRecord& record) override;
  std::string ToString() const override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  Names _Names;
  bool _On = false, _HasMax = false;
  double _MaxThickness = 0;
};

// Drafts that are pulled along a direction, within an angle in degrees.
class ZavDefeaturePullingCriterion : public ZavDefeatureCriterion {
 public:
  void Set(const ZavMathDirection& direction, double tolerance);
  bool Get(ZavMathDirection& direction, double& tolerance) const;

  HRESULT AddTo(ZavJexJsonObject& document) const override;
  HRESULT ReadFrom(const ZavJexJsonParser& document, bool whole) override;
  void Exchange(ZavOperatorRecord& record) override;
  std::string ToString() const override;
  const char* GetJoint() const override { return " AND \n"; }
  void Dump(ZavHoxOutput& output) const override;

 private:
  bool _On = false;
  ZavMathDirection _Direction;
  double _Tolerance = 0;
};

// Slots that have a floor, or those that have none.
class ZavDefeatureExtensionCriterion : public ZavDefeatureCriterion {
 public:
  enum Type : int { Any = 0, Blind = 1, Through = 2 };
  void Set(int type) {
    if (type != Any) _Type = type;
  }
  bool Get(int& type) const;

  HRESULT AddTo(ZavJexJsonObject& document) const override;
  HRESULT ReadFrom(const ZavJexJsonParser& document, bool whole) override;
  void Exchange(ZavOperatorRecord& record) override;
  std::string ToString() const override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  int _Type = Any;
};
