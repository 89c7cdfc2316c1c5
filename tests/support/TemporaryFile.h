#pragma once
#include <cstdlib>
#include <filesystem>
#include <string>

// A folder of its own for a test that writes files; gone with the object.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "plenarix-XXXXXX").string();
    if (mkdtemp(name.data())) _Path = name;
  }
  ~TemporaryFolder() {
    std::error_code ignored;
    if (!_Path.empty()) std::filesystem::remove_all(_Path, ignored);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  std::string operator/(const std::string& name) const { return (_Path / name).string(); }

 private:
  std::filesystem::path _Path;
};
