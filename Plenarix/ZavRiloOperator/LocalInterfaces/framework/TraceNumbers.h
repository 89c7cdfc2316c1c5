/*
 * Gives each kind of operator run a compile-time integer of its own, for use in asking for its
 * trace. The values are all distinct, and have to stay so: two operators under one number could
 * not be told apart by it.
 */
#pragma once

// Under which number an operator tells of its runs; ZavfynTrace.h has how that is asked for.
namespace TraceNumbers {
constexpr int TransformFace = 4;
constexpr int ThicknessFace = 7;
constexpr int DraftFace = 8;
constexpr int EraseFace = 9;
constexpr int ReplaceFace = 10;
constexpr int RemoveFeature = 11;
constexpr int RemoveChamfer = 12;
constexpr int RemoveFillet = 13;
// Values are written out, not counted up, so gaps such as the missing 14 do no harm and a new
// entry shifts no other.
constexpr int RedoFeature = 15;
constexpr int ManifoldEditor = 16;
constexpr int RecogniserAgents = 24;
constexpr int VariationalTransformCell = 25;
constexpr int Fillet = 32;
constexpr int Chamfer = 33;
constexpr int ClashStatus = 36;
constexpr int ComputeClash = 37;
constexpr int SolveClash = 38;
constexpr int SolveBodyClash = 39;
constexpr int VectorialOperator = 44;
constexpr int Defeature = 45;
constexpr int Extrapol = 48;
constexpr int SingleExtrapol = 49;
constexpr int Split = 51;
constexpr int SingleSplit = 52;
constexpr int CircularShape = 54;
constexpr int DRepGroup = 56;
constexpr int CreateBorderFaces = 62;
constexpr int RemoveDraft = 66;
}  // namespace TraceNumbers
