/*
 * Refines a feature sequence after the search and prepares the splits used for it.
 * postProcessSequence first drops the features whose loss costs no cover, then adds those splits
 * that bring a visible gain. The splits can come from generateElementarySplitsNotErasingMesh,
 * which cuts the profiles of extrudes into single segments, stretches each to the bounding sphere
 * of the mesh, and keeps those that cover some of the mesh while erasing hardly any of it. The
 * sphere is computed once, in the constructor, and its radius also scales the tolerance.
 */
#include "QelFeatureTreeOptimizationPostProcessing.h"

#include <algorithm>

#include "QelCADSketchArc.h"
#include "QelCADSketchCircle.h"
#include "QelMesh.h"

using Domains = QelFeatureDomains;

namespace {

constexpr double VisibleGain = 0.06;  // of a split's own cover
constexpr double ShortestSegment = 0.001;
constexpr double MostErasedMesh = 0.005;  // of its area

// The largest std::size_t, which no index reaches: WithoutFeature then leaves nothing out and
// simply rebuilds the sequence.
constexpr std::size_t None = -1;

QelFeatureSequence WithoutFeature(const QelFeatureSequence& sequence, std::size_t left,
                                  const QelMeshPartition& partition) {
  // Built up anew from the features, because the combined domains depend on every feature added
  // and on their order, and one cannot be taken back out. The 0 given as number is replaced below
  // by the numbers of the old sequence.
  QelFeatureSequence rest;
  for (std::size_t i = 0; i < sequence.getSequenceFeatures().size(); ++i) {
    if (i != left)
      rest.addFeatureToSequence(sequence.getSequenceFeatures()[i], 0, sequence.getSequenceFeaturesDomains().at(i),
                                partition);
  }
  // Splits of an earlier processing have none, and stand at the end.
  std::vector<unsigned> numbers = sequence.getSequenceFeaturesIdx();
  if (left < numbers.size()) numbers.erase(numbers.begin() + static_cast<std::ptrdiff_t>(left));
  rest.setSequenceFeaturesIdx(numbers);
  // The fillets are carried over as a list only. Their domains are not added, so the cover
  // measured on the result is that of the features.
  rest.setSequenceFillets(sequence.getSequenceFillets());
  return rest;
}

QelFeatureSequence RemoveUselessFeatures(const QelFeatureSequence& sequence, const QelMeshPartition& partition) {
  // What the features cover by themselves: shorter sequences are measured without the fillets too.
  const double needed = WithoutFeature(sequence, None, partition).computeCurrentCoverArea(partition);
  // If no feature can go, the given sequence is returned as it came, not the rebuilt one.
  QelFeatureSequence current = sequence;
  // After a removal i stays put, as the next feature has moved into that place. Every candidate is
  // measured against the cover of the full sequence, so small losses cannot add up over several
  // removals.
  for (std::size_t i = 0; i < current.getSequenceFeatures().size();) {
    QelFeatureSequence shorter = WithoutFeature(current, i, partition);
    if (shorter.computeCurrentCoverArea(partition) >= needed)
      current = std::move(shorter);
    else
      ++i;
  }
  return current;
}

QelFeatureSequence WithSplit(const QelFeatureSequence& sequence,
                             const std::shared_ptr<QelDigitizationProfileShape>& split,
                             const QelFeatureDomains& domains, double area) {
  QelFeatureSequence longer = sequence;
  // The split joins the features and their domains but gets no number, so the list of numbers may
  // be shorter than the list of features.
  QelCandidateList features = sequence.getSequenceFeatures();
  features.push_back(split);
  longer.setSequenceFeatures(features);
  longer.setTotalSeparatedArea(sequence.getTotalSeparatedArea() + area);
  longer.setSequenceDomains(combineSequenceDomains(sequence.getSequenceDomains(), domains));
  longer.addSequenceFeaturesDomains(domains);
  return longer;
}

QelFeatureSequence AddUsefulSplits(QelFeatureSequence sequence, const QelCandidateList& splits,
                                   const std::vector<QelFeatureDomains>& splitDomains,
                                   const QelMeshPartition& partition) {
  for (std::size_t i = 0; i < splits.size(); ++i) {
    const QelFeatureDomain& cover = splitDomains.at(i).getDomain(Domains::Cover);
    const double area = cover.computeArea(partition);
    const QelFeatureDomain& material = sequence.getSequenceDomains().getDomain(Domains::PositiveInterior);
    // A cheap test before the sequence is copied: enough of the split's cover must lie in present
    // material. Written as a negation so that a split without cover, where 0 / 0 is not a number,
    // is skipped too.
    if (!(intersectDomains(cover, material).computeArea(partition) / area > VisibleGain)) continue;
    QelFeatureSequence longer = WithSplit(sequence, splits[i], splitDomains[i], area);
    const double gain = longer.computeCurrentCoverArea(partition) - sequence.computeCurrentCoverArea(partition);
    // A split with cover 50 that raises the total by 2 gains 0.04 and is left out, while a rise of
    // 4 gives 0.08 and is kept. Later splits are measured against the sequence so extended, so
    // their order matters.
    if (gain / area > VisibleGain) sequence = std::move(longer);
  }
  return sequence;
}

bool IsElementarySplit(const QelDigitizationExtrude& extrude) {
  return extrude.getActionType() == QelDigitizationProfileShape::Surface &&
         extrude.getProfile()->getSegments().size() == 1;
}

}  // namespace

QelFeatureTreeOptimizationPostProcessing::QelFeatureTreeOptimizationPostProcessing(const QelMesh& mesh) : _Mesh(mesh) {
  std::tie(_Center, _Radius) = mesh.computeBoundingSphere();
}

QelFeatureSequence QelFeatureTreeOptimizationPostProcessing::postProcessSequence(
    const QelFeatureSequence& sequence, const QelCandidateList& splits,
    const std::vector<QelFeatureDomains>& splitDomains, const QelMeshPartition& partition) {
  return AddUsefulSplits(RemoveUselessFeatures(sequence, partition), splits, splitDomains, partition);
}

QelCandidateList QelFeatureTreeOptimizationPostProcessing::generateElementarySplitsNotErasingMesh(
    const QelCandidateList& candidates, double tolerance) const {
  QelCandidateList useful;
  for (const auto& candidate : candidates) {
    const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(candidate.get());
    // Candidates that are no extrudes have no profile to cut up, and a surface with a single
    // segment is already what would come out.
    if (!extrude || IsElementarySplit(*extrude)) continue;
    for (const auto& split : getElementarySplitsFromExtrude(*extrude)) {
      if (canSplitBeUseful(*split, tolerance)) useful.push_back(split);
    }
  }
  return useful;
}

std::vector<std::shared_ptr<QelDigitizationExtrude>>
QelFeatureTreeOptimizationPostProcessing::getElementarySplitsFromExtrude(const QelDigitizationExtrude& extrude) const {
  std::vector<std::shared_ptr<QelDigitizationExtrude>> splits;
  for (const auto& segment : extrude.getProfile()->getSegments()) {
    // Only segments that are neither arcs nor circles are used, since each is to be prolonged in
    // its own direction.
    if (dynamic_cast<const QelCADSketchArc*>(segment.get()) || dynamic_cast<const QelCADSketchCircle*>(segment.get()))
      continue;
    // Too short to give a reliable direction. Segments of exactly this length are skipped as well.
    if ((segment->getEndPoint() - segment->getStartPoint()).norm() <= ShortestSegment) continue;
    auto profile = std::make_shared<QelDigitizationProfile>(extrude.getProfile()->getPlane(), false, 0);
    // A clone, because the profile is stretched next while the segment still belongs to the given
    // extrude.
    profile->addSegment(segment->clone());
    profile->extendProfileToBoundingSphere(_Radius, _Center);
    // Starts as a copy, so that whatever is not set below stays as in the given extrude.
    const auto split = std::make_shared<QelDigitizationExtrude>(extrude);
    split->setActionType(QelDigitizationProfileShape::Surface);
    split->setDigitizationProfile(std::move(profile));
    split->extendExtrudeLimitsToBoundingSphere(_Radius, _Center);
    splits.push_back(split);
  }
  return splits;
}

bool QelFeatureTreeOptimizationPostProcessing::canSplitBeUseful(const QelDigitizationExtrude& split,
                                                                double tolerance) const {
  const double distance = tolerance * _Radius;
  std::vector<std::pair<bool, bool>> vertices;  // covered, contained
  for (const Eigen::Vector3d& vertex : _Mesh.getVertices()) {
    const auto [coversStrictly, containsStrictly, covers, contains] =
        split.coversOrContainsPoint(vertex, distance, distance, distance);
    // Tested once for each vertex and looked up by index below, since neighbouring faces share
    // vertices.
    vertices.emplace_back(covers, contains);
  }
  double coveredArea = 0, erasedArea = 0;
  for (unsigned face = 0; face < _Mesh.getFaces().size(); ++face) {
    const auto all = [&](auto holds) {
      return std::all_of(_Mesh.getFaces()[face].begin(), _Mesh.getFaces()[face].end(),
                         [&](unsigned vertex) { return holds(vertices[vertex]); });
    };
    const Eigen::Vector3d& place = _Mesh.getFaceBarycenter(face);
    // A face counts as covered when all its vertices and its barycenter are, the latter with a
    // fitting normal. One that fails only by its normal goes on to the next test and may count as
    // erased.
    if (all([](const auto& vertex) { return vertex.first; }) &&
        split.coversPoint(place, _Mesh.getFaceNormal(face), distance))
      coveredArea += _Mesh.getFaceArea(face);
    else if (all([](const auto& vertex) { return vertex.first || vertex.second; }) &&
             (split.coversPoint(place, distance) || split.containsPoint(place, distance)))
      erasedArea += _Mesh.getFaceArea(face);
  }
  // At least one face must be covered. On a mesh of area 200 an erased area of up to 1 is
  // accepted.
  return coveredArea > 0 && erasedArea / _Mesh.computeMeshArea() <= MostErasedMesh;
}
