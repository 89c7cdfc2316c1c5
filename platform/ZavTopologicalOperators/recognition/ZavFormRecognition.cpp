/*
 * Creates and destroys the recognition kernel here, where its type is complete, as
 * `std::unique_ptr` needs.
 */
#include "ZavBodyKernel.h"
#include "ZavFormRecognitionKernel.h"

ZavFormRecognition::ZavFormRecognition(const ZavBody& body) : _Kernel(std::make_unique<Kernel>(ZavShapeOf(body))) {}
ZavFormRecognition::~ZavFormRecognition() = default;

std::size_t ZavFormRecognition::CountRelief() const {
  return _Kernel->Relief().size();
}
