#pragma once
#include <array>
#include <numbers>
#include <string>

// How closely features shall follow a mesh, and how long to search for them.
//
//   auto parameters = QelFeatureTreeInferenceParameters::getParametersFromCategory("Scan");
class QelFeatureTreeInferenceParameters {
 public:
  struct FeatureTreeInferenceParameters {
    struct FeatureTreeOptimization {
      double tolerance = 0.002;  // how far a feature may lie from the mesh, as a part of the mesh's size
      double complexityWeight = 0.1;
      double coverWeight = 0.15;  // of what is covered already, when the next feature is chosen
      unsigned rollOutBudget = 200000;
    } optimization;
    std::array<double, 4> reserved{0, std::numbers::pi / 90, std::numbers::pi / 360, 10000};  // read by nobody
  };

  static const FeatureTreeInferenceParameters _noisy, _noiseless;

  // For "Scan" and "ArtificialNoise", meshes with noise; everything else counts as exact.
  static FeatureTreeInferenceParameters getParametersFromCategory(const std::string& category);
  static FeatureTreeInferenceParameters inferFeatureTreeInferenceParameters(double) { return {}; }
};

inline const QelFeatureTreeInferenceParameters::FeatureTreeInferenceParameters
    QelFeatureTreeInferenceParameters::_noisy{{.tolerance = 0.008}};
inline const QelFeatureTreeInferenceParameters::FeatureTreeInferenceParameters
    QelFeatureTreeInferenceParameters::_noiseless{};

inline QelFeatureTreeInferenceParameters::FeatureTreeInferenceParameters
QelFeatureTreeInferenceParameters::getParametersFromCategory(const std::string& category) {
  return category == "Scan" || category == "ArtificialNoise" ? _noisy : _noiseless;
}
