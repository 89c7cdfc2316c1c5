#pragma once
class ZavBody;
class ZavHoxFeatSpec;
class ZavHoxFeatSpecFilletCst;
class ZavHoxJournalList;

// A caller's own way of putting one feature back. What it makes stays the caller's, and must last as long as the run.
class ZavRefeatureSeed {
 public:
  virtual ~ZavRefeatureSeed() = default;
  virtual void SetDefeaturedBody(ZavBody* body) = 0;  // the body without the feature; it comes before the others
  virtual void Compute() = 0;
  // After that: what was put back, the body with it, null where nothing was done, and the way from body to body.
  virtual ZavHoxFeatSpec* GetSpec() = 0;
  virtual ZavBody* GetResBody() = 0;
  virtual ZavHoxJournalList* GetResJournal() = 0;
};

// Supplies a seed for each fillet that comes off, and is told once the seed has its body. Seeds stay the factory's.
class ZavRefeatureSeedFactory {
 public:
  virtual ~ZavRefeatureSeedFactory() = default;
  virtual ZavRefeatureSeed* CreateSeed(const ZavHoxFeatSpecFilletCst& spec) = 0;  // null: nothing is put back
  virtual void ReceiveSeed(ZavRefeatureSeed& seed) = 0;
};
