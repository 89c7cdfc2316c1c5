#pragma once
#include <cstddef>
#include <memory>

class ZavBody;

// What recognisers of extruded and turned features know of a body. Who asks several of them about one body, or about
// several directions, makes it once and gives it to all.
class ZavFormRecognition {
 public:
  struct Kernel;  // see ZavFormRecognitionKernel.h

  explicit ZavFormRecognition(const ZavBody& body);
  ~ZavFormRecognition();
  Kernel& GetKernel() const { return *_Kernel; }
  std::size_t CountRelief() const;  // what `ZavReliefManifoldCreator` will find

 private:
  std::unique_ptr<Kernel> _Kernel;
};
