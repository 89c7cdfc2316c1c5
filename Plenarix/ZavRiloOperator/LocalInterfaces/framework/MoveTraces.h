#pragma once
class ZavMathTransformation;

// What the movers of faces tell of their options, those of one domain and those of whole bodies alike.
namespace MoveTraces {
void Move(const ZavMathTransformation& transformation);
void Copies(int count);
void Cloning(bool cloning);
void PasteType(int type);
void TryToClose(bool close);
}  // namespace MoveTraces
