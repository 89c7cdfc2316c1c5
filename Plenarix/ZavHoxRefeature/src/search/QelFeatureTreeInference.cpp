/*
 * Drives the inference of a feature tree from candidate shapes and fillets. computeFeatureDomains
 * maps everything onto one common mesh partition, optimize runs the tree search on those domains,
 * and the best sequences are then post-processed, with elementary splits where there are any. The
 * partition and fillet domains stay in members, so the methods that read them depend on an earlier
 * optimization call. Other methods prepare splits, find fillets still missing, tie limits to
 * existing surfaces and build the final CAD tree.
 */
#include "QelFeatureTreeInference.h"

#include "QelCADFeatureTree.h"
#include "QelCADSplit.h"
#include "QelMesh.h"
#include "QelScopedTimer.h"
#include "ZavfynProjectPilot.h"

using Domains = QelFeatureDomains;

// Returns the domains of the candidates, of their closed profile splits and of the extra features,
// in that order. The fillet domains and the partition go to members instead.
std::tuple<QelFeatureTreeInference::DomainsList, QelFeatureTreeInference::DomainsList,
           QelFeatureTreeInference::DomainsList>
QelFeatureTreeInference::computeFeatureDomains(const QelCandidateList& candidates, const QelCandidateList& splits,
                                               const QelFilletList& fillets, const QelCandidateList& extraFeatures) {
  const QelScopedTimer timer("Domains computation", true);
  double tolerance = _Mesh.computeBoundingSphere().second * _Parameters.optimization.tolerance;
  // Keeps the tolerance below half the shortest extrusion, so that bands around its two ends
  // cannot meet. A radius of 100 and a factor of 0.01 give 1, but a shortest length of 1 lowers it
  // to 0.49. A length of zero sets no cap.
  if (_SmallestExtrudeLength > 0) tolerance = std::min(tolerance, 0.49 * _SmallestExtrudeLength);

  // Extras go behind the candidates and are computed with them, so that all share one partition.
  // The position of the first extra later separates the two groups again.
  QelCandidateList all = candidates;
  all.insert(all.end(), extraFeatures.begin(), extraFeatures.end());
  DomainsList allDomains, splitDomains;
  QelFeatureDomainsComputation computation(_Mesh, tolerance, tolerance, false, 2);
  computation.setKnown(_Known);
  std::tie(allDomains, splitDomains, _FilletDomains, _Partition) =
      computation.computeFeatureDomains(all, splits, fillets);
  _Fillets = fillets;

  const auto firstExtra = allDomains.begin() + static_cast<std::ptrdiff_t>(candidates.size());
  // Copied out before the erase below, which would destroy them.
  DomainsList extraDomains(firstExtra, allDomains.end());
  allDomains.erase(firstExtra, allDomains.end());
  // Gives each candidate an entry, empty where no split was computed, so both lists can be read by
  // the same index.
  splitDomains.resize(candidates.size());
  return {std::move(allDomains), std::move(splitDomains), std::move(extraDomains)};
}

// Needs the fillet domains and partition that computeFeatureDomains has just stored. A new search
// object replaces the previous one and its results.
void QelFeatureTreeInference::optimize(const QelCandidateList& candidates, const QelFilletList& fillets,
                                       DomainsList domains, DomainsList splitDomains) {
  _Optimization = std::make_unique<QelFeatureTreeOptimizationMCTS>(_Mesh.computeMeshArea(), candidates,
                                                                   QelCandidateList(), fillets, std::move(domains),
                                                                   std::move(splitDomains), _FilletDomains, _Partition);
  _Optimization->optimizeFeatureTree(_Parameters.optimization);
}

QelFeatureSequence QelFeatureTreeInference::optimizeFeatureTree(QelCandidateList candidates, QelFilletList fillets) {
  auto [domains, splitDomains, extraDomains] = computeFeatureDomains(candidates, {}, fillets, _PostProcessSplits);
  if (ZavGetEnvInteger("K3R_RecogMoreSplits") > 0) {
    QelCandidateList splits;
    DomainsList kept;
    for (std::size_t i = 0; i < _PostProcessSplits.size(); ++i) {
      // Splits that have an interior are dropped. Shapes and domains are filtered together because
      // they are matched by position.
      if (!extraDomains[i].getDomain(Domains::Interior).isEmpty()) continue;
      splits.push_back(_PostProcessSplits[i]);
      kept.push_back(extraDomains[i]);
    }
    // The member itself is replaced, so later calls see only the splits that were kept.
    _PostProcessSplits = std::move(splits);
    extraDomains = std::move(kept);
  }
  optimize(candidates, fillets, std::move(domains), std::move(splitDomains));
  return postProcessBestSequences({_Optimization->getBestSequence()}, _PostProcessSplits, extraDomains).front();
}

// Works like the single search but without any elementary splits, so the domains of the extras are
// empty here.
std::vector<QelFeatureSequence> QelFeatureTreeInference::optimizeKFeatureTrees(QelCandidateList candidates,
                                                                               QelFilletList fillets, unsigned k) {
  auto [domains, splitDomains, extraDomains] = computeFeatureDomains(candidates, {}, fillets, {});
  optimize(candidates, fillets, std::move(domains), std::move(splitDomains));
  return postProcessBestSequences(_Optimization->getkBestSequences(k), {}, extraDomains);
}

std::vector<QelFeatureSequence> QelFeatureTreeInference::postProcessBestSequences(
    const std::vector<QelFeatureSequence>& sequences, const QelCandidateList& splits,
    const DomainsList& splitDomains) const {
  const QelScopedTimer timer("Post processing step", true);
  std::vector<QelFeatureSequence> processed;
  for (const QelFeatureSequence& sequence : sequences)
    processed.push_back(
        QelFeatureTreeOptimizationPostProcessing::postProcessSequence(sequence, splits, splitDomains, _Partition));
  return processed;
}

// Shapes with the Surface action become splits among the other 3D features, and the rest become
// profile surfaces. Fillets are appended last, once the shapes they round are in the tree.
std::shared_ptr<QelCADFeatureTree> QelFeatureTreeInference::generateFeatureTree(const QelCandidateList& features,
                                                                                const QelFilletList& fillets) const {
  auto tree = std::make_shared<QelCADFeatureTree>();
  for (const auto& feature : features) {
    if (!feature) continue;  // left out by the search
    const auto surface = QelDigitizationProfileShape::getCADProfileSurface(feature);
    if (feature->getActionType() == QelDigitizationProfileShape::Surface)
      tree->addOther3DFeature(std::make_shared<QelCADSplit>(surface));
    else
      tree->addProfileSurfaceFeature(surface);
  }
  for (const auto& fillet : fillets) tree->addOther3DFeature(fillet);
  return tree;
}

QelCandidateList QelFeatureTreeInference::generateElementarySplits(const QelCandidateList& candidates) {
  const QelScopedTimer timer("Elementary Splits generation", true);
  return QelFeatureTreeOptimizationPostProcessing(_Mesh).generateElementarySplitsNotErasingMesh(
      candidates, _Parameters.optimization.tolerance);
}

// The result has one entry per candidate, null unless it is an extrusion that adds material, so an
// index means the same in both lists.
QelCandidateList QelFeatureTreeInference::generateClosedProfileSplits(const QelCandidateList& candidates) const {
  const auto [center, radius] = _Mesh.computeBoundingSphere();
  QelCandidateList splits(candidates.size());
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(candidates[i].get());
    if (!extrude || extrude->getActionType() != QelDigitizationProfileShape::Add) continue;
    // Works on a copy: the candidate keeps its own limits and action, while the split reaches out
    // to the bounding sphere and only cuts.
    const auto split = std::make_shared<QelDigitizationExtrude>(*extrude);
    split->extendExtrudeLimitsToBoundingSphere(radius, center);
    split->setActionType(QelDigitizationProfileShape::Surface);
    splits[i] = split;
  }
  return splits;
}

// Picks the fillets that the finished sequence leaves out although the edge they round is there.
// Fillets and domains are matched by index and come from the same domain computation.
QelFilletList QelFeatureTreeInference::generateRemainingFillets(const QelFeatureDomains& sequenceDomains) const {
  QelFilletList remaining;
  for (std::size_t i = 0; i < _Fillets.size(); ++i) {
    const QelFeatureDomain& own = _FilletDomains.at(i).getDomain(Domains::Cover);
    const auto shared = [&](Domains::RegionType type) {
      return intersectDomains(own, sequenceDomains.getDomain(type)).computeArea(_Partition);
    };
    const double area = own.computeArea(_Partition), covered = shared(Domains::PositiveCover);
    // More than 70 percent covered means that the fillet is in effect there. For the others, at
    // least 30 percent is left to divide by below.
    if (covered / area > 0.7) continue;
    // A convex edge is rounded inside the material, a concave one outside.
    const double inside = shared(Domains::PositiveInterior) / (area - covered);
    // With an area of 10 and 2 covered, 8 remain: a positive radius needs more than 6.4 of them
    // inside the material, any other less than 1.6.
    if (_Fillets[i]->getRadius() > 0 ? inside > 0.8 : inside < 1 - 0.8) remaining.push_back(_Fillets[i]);
  }
  return remaining;
}

// Ties one end of a feature to existing faces, but only if every region they touch already lies on
// the surface built before it. Returns whether the limit was set; otherwise the feature is
// unchanged.
bool QelFeatureTreeInference::setFeatureLimitConstraint(QelDigitizationProfileShape& feature,
                                                        const std::vector<unsigned>& faces,
                                                        QelCADProfileSurface::LimitingMode mode, bool first,
                                                        const QelFeatureDomains& before) const {
  if (faces.empty()) return false;
  const QelFeatureDomain touched = findTouchedRegions(faces, _Partition);
  if (!subtractDomains(touched, before.getDomain(Domains::PositiveCover)).isEmpty()) return false;
  feature.getCADProfileSurface().setLimitingModeAndOffset(mode, first, 0);
  return true;
}

// Replays the sequence and ties the limits of each feature to what stands before it. The shapes
// are changed in place through their shared pointers, and domains must have an entry for each
// feature.
void QelFeatureTreeInference::setFeatureConstraints(const QelCandidateList& features,
                                                    const DomainsList& domains) const {
  constexpr auto upTo = QelCADProfileSurface::UpToSurface, support = QelCADProfileSurface::ProfileSupport;
  QelFeatureDomains before;
  for (std::size_t i = 0; i < features.size(); ++i) {
    QelDigitizationProfileShape& feature = *features[i];
    const auto limit = [&](const std::vector<unsigned>& faces, QelCADProfileSurface::LimitingMode mode, bool first) {
      return setFeatureLimitConstraint(feature, faces, mode, first, before);
    };
    // The first feature has nothing before it to lean on.
    if (i > 0) {
      const bool isSupported = limit(feature.getInfSketchSupportFaces(), support, true);
      if (!isSupported) limit(feature.getInfUpToFaces(), upTo, true);
      // At most one end becomes the sketch support. If the first end took it, the second goes
      // straight to its up-to faces; otherwise it tries support first and up-to faces only when
      // that fails.
      if (isSupported || !limit(feature.getSupSketchSupportFaces(), support, false))
        limit(feature.getSupUpToFaces(), upTo, false);
    }
    // Merged only after the limits are set, so that a feature is never tied to its own surface.
    before = combineSequenceDomains(before, domains.at(i));
  }
}
