#pragma once
#include "ZavHoxOutput.h"
#include "ZavOperatorOutputs.h"
#include "ZavRecordedBodyOperator.h"
#include "ZavReferenceOutput.h"

// An operator that finds something on a body and makes none. What one run found can be recorded, and another run,
// after a change of the program for example, can be compared with it.
//
// Findings are described as inputs are (see ZavOperatorRecord.h), and besides say what they look like and how they
// differ:
//
//     struct Findings {
//       static constexpr short Newest = 1;
//       void Exchange(ZavOperatorRecord& record);
//       void Dump(ZavHoxOutput& output) const;
//       bool Matches(const Findings& recorded, ZavHoxOutput& output) const;  // tells the output what does not
//     };
template <class Findings, class Base = ZavRecordedBodyOperator>
class ZavRecognizerOperator : public Base {
 public:
  using Base::Base;
  bool GivesBodyAsResult() const override { return false; }

  void WriteOutput(ZavMathStream& stream) const { ZavWriteInputs(stream, GetFindings()); }
  // The last number has no effect: all is compared.
  bool ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int = 1) const {
    return _Reference.CompareWith(recorded, [&](ZavMathStream& before) {
      Findings expected;
      return ZavReadOutputs(before, *this->GetFactory(), expected) >= 0 && GetFindings().Matches(expected, output);
    });
  }
  // Keeps a record, with which all runs are compared from then on, whatever else is given. False for an empty one.
  bool ReadReferenceOutput(const ZavMathStream& recorded) { return _Reference.Keep(recorded); }
  void DumpOutput(ZavHoxOutput& output) override {
    Base::DumpOutput(output);
    GetFindings().Dump(output);
  }
  // What was recorded; nothing at level 0.
  void DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level = 1) const {
    Findings expected;
    if (level > 0 && ZavReadOutputs(recorded, *this->GetFactory(), expected) >= 0) ZavDumpRecorded(expected, output);
  }

 protected:
  virtual Findings GetFindings() const = 0;

 private:
  ZavReferenceOutput _Reference;
};

// " tag1 tag2 …" with a name before, in scripts that set up a run again.
template <class T>
void ZavDumpTags(ZavHoxOutput& output, const char* name, const ZavListPtr<T>& objects) {
  output << name;
  for (const T* object : objects)
    if (object) output << " " << object->GetTag();
  output << "\n";
}
