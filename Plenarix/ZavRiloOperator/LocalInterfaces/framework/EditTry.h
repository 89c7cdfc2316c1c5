#pragma once
#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "ZavError.h"
#include "ZavHoxJournalList.h"
#include "ZavListPtrTypes.h"
#include "ZavPersistentCell.h"
#include "ZavRiloContextualFeatureFollower.h"

// What a result lacks, by what a user sees. Faces are of the input, unless said otherwise.
struct EditFaults {
  ZavReason wrong;             // it cannot be right at all, and why
  std::string refusal;         // the message that says so; empty: a general one with that reason
  ZavListPtrZavCell culprits;  // where

  ZavListPtrZavFace roundedEdges;   // of the result: ribbons where an edge was sharp
  ZavListPtrZavFace resized;        // ribbons that have another size than they should
  ZavListPtrZavFace hardlyResized;  // those of them that nobody would notice: worth another try, but no warning
  ZavListPtrZavFace altered;        // ribbons that the edit does not reach, and that have another border
  ZavListPtrZavFace lost;           // ribbons that are missing although their edge is there
  ZavListPtrZavFace displaced;      // faces that nobody touched and that lie elsewhere
  ZavListPtrZavFace reshaped;       // those of them that were round and have become free forms
  ZavListPtrZavFace gone;           // faces without an image that nobody meant to lose
  ZavListPtrZavFace swept;          // those of them that an edited face has swept over
  ZavListPtrZavFace vanished;       // what had no room, as moved faces and whole features: no fault, but worth a word
  ZavListPtrZavFace leftBehind;  // what could not follow a moved side that ran into it, beside a step; no fault either

  bool isIncomplete = false;  // features did not all return, as a warning says
  int leftOver = 0;           // faces that should go and stay, or leave a hole: allowed where nothing better comes

  bool IsWrong() const { return !wrong.IsNone(); }
  // Faces may have gone or followed because there is no other way.
  bool MayBeMeant() const {
    return !IsWrong() && !isIncomplete && leftOver == 0 && roundedEdges.IsEmpty() && resized.IsEmpty() &&
           altered.IsEmpty() && lost.IsEmpty();
  }
  bool AreNone() const { return MayBeMeant() && displaced.IsEmpty() && gone.Difference(swept).IsEmpty(); }
  // Whether a result with these faults is the better one.
  bool AreLessThan(const EditFaults& other) const;
};

// One way of an edit, tried: all that belongs to it, from the input to the end. The operator works on the current one;
// others wait until it is chosen among them.
struct EditTry {
  using Faces = ZavListPtrZavPersistentFace;

  // --- On the way -----------------------------------------------------------------------------------------------
  bool hasInputs = false;                      // the selection is complete, and what stood in the way is off
  bool isPrepared = false;                     // the operator's first pass is done: further runs need not do it again
  double preparation = 0;                      // what that took of the effort
  ZavPersistentBody* bared = nullptr;          // the input without what stood in the way
  std::unique_ptr<ZavHoxJournalList> removal;  // from the input to there
  ZavPersistentBody* edited = nullptr;         // before the features return
  ZavPersistentBody* complete = nullptr;       // with them
  int iterations = 0;                          // in this run

  // Features that the edit has deformed, or that an operator asks for, come off in a further removal. When that fails,
  // the results from before it count.
  enum class FurtherRemoval { None, Asked, Failed } further = FurtherRemoval::None;
  Faces facesToRemove, facesRemoved;
  ZavPersistentBody *editedBefore = nullptr, *completeBefore = nullptr;

  // --- In the end -----------------------------------------------------------------------------------------------
  int status = 1;
  std::exception_ptr thrown;  // what ended it, when that was an error
  ZavPersistentBody* result = nullptr;
  std::unique_ptr<ZavError> error, warning;
  ZavListPtrZavCell errorCells, warningCells;
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;  // of what came off
  struct Erasure {
    bool isClosed = false, hasOtherDimension = false;
    ZavListPtrZavFace left;  // selected faces of the input that are still there
  } erasure;
  EditFaults faults;
};
