/*
 * Keeps mesh regions sorted by sign and by cover or interior, and folds the domains of one more
 * feature into those of a sequence. The signed sets are built from what the sequence had before
 * and what the feature adds. Covers come first, because the interiors subtract them. The unsigned
 * sets are then united from the signed ones, so that the two cannot disagree.
 */
#include "QelFeatureDomains.h"

QelFeatureDomains::QelFeatureDomains() {
  // Creates an empty domain for each type, so that it has an entry even before a region is added.
  for (const RegionType type : {Cover, Interior, PositiveCover, NegativeCover, PositiveInterior, NegativeInterior})
    _Domains[type];
}

QelFeatureDomains combineSequenceDomains(const QelFeatureDomains& sequence, const QelFeatureDomains& feature) {
  using Domains = QelFeatureDomains;
  const auto before = [&](Domains::RegionType type) -> const QelFeatureDomain& { return sequence.getDomain(type); };
  const auto added = [&](Domains::RegionType type) -> const QelFeatureDomain& { return feature.getDomain(type); };
  // What shows of one sign: what is left of it, what the other sign cuts into material of this one, and what is new.
  const auto cover = [&](Domains::RegionType same, Domains::RegionType other, Domains::RegionType material) {
    return uniteDomains(uniteDomains(subtractDomains(before(same), added(Domains::Interior)),
                                     intersectDomains(added(other), before(material))),
                        subtractDomains(added(same), before(material)));
  };
  // Example for the positive sign: with {1, 2} before, {2} added as negative, {3} added as
  // positive and {3} on the surface, the set loses 2, gains 3 and loses it again, which leaves
  // {1}.
  const auto interior = [&](Domains::RegionType same, Domains::RegionType other, const QelFeatureDomain& surface) {
    return subtractDomains(uniteDomains(subtractDomains(before(same), added(other)), added(same)), surface);
  };

  const QelFeatureDomain positiveCover =
      cover(Domains::PositiveCover, Domains::NegativeCover, Domains::PositiveInterior);
  const QelFeatureDomain negativeCover =
      cover(Domains::NegativeCover, Domains::PositiveCover, Domains::NegativeInterior);
  const QelFeatureDomain positiveInterior =
      interior(Domains::PositiveInterior, Domains::NegativeInterior, positiveCover);
  const QelFeatureDomain negativeInterior =
      interior(Domains::NegativeInterior, Domains::PositiveInterior, negativeCover);
  return Domains({{Domains::Cover, uniteDomains(positiveCover, negativeCover)},
                  {Domains::Interior, uniteDomains(positiveInterior, negativeInterior)},
                  {Domains::PositiveCover, positiveCover},
                  {Domains::NegativeCover, negativeCover},
                  {Domains::PositiveInterior, positiveInterior},
                  {Domains::NegativeInterior, negativeInterior}});
}
