#pragma once
#include <cstddef>
#include <vector>

#include "QelDigitizationProfileShape.h"

// In which order a designer would build the features of a sequence: the largest one that adds material first, then what
// stands on it or is cut from it.
struct ZavRefeatureOrder {
  explicit ZavRefeatureOrder(const QelCandidateList& features);

  std::vector<std::size_t> places;  // of the features, in the new order
  bool isSure = true;               // otherwise something that takes material away has changed sides with what adds it
};

double ZavVolumeOf(const QelDigitizationProfileShape& feature);  // of an extrusion or revolution
