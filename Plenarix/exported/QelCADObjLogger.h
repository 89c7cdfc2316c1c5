#pragma once
#include <filesystem>
#include <fstream>
#include <string>

// Where the OBJ files of one kind go: a folder, and how their names start.
struct QelCADObjOutput {
  // The default folder lies in the folder for temporary files; in the current one when there is none.
  QelCADObjOutput(const std::string& folder, const std::string& prefix);

  std::filesystem::path getFullPath(const std::string& name) const;
  // Makes the folder, which throws std::filesystem::filesystem_error when it cannot be, and opens the file. In the
  // default folder, where others may have left links, only a new file that is this user's own is written.
  std::ofstream Open(const std::filesystem::path& path) const;
  // Closes the file and logs "<what> was exported to" and its path, or an error when something was not written.
  void Close(std::ofstream& file, const std::filesystem::path& path, const std::string& what, int verbosity) const;

  const std::filesystem::path defaultDirectory;
  const std::string defaultPrefix;
  std::filesystem::path directory;
  std::string prefix;
};

// What the exporters of sketches and features share. Both are for looking at models while something is being tracked
// down: they write only while the log shows messages of the given verbosity.
template <class Logger>
class QelCADObjLogger {
 public:
  static std::filesystem::path getFullPath(const std::string& name) { return Logger::Output().getFullPath(name); }
  static std::string getPrefix() { return Logger::Output().prefix; }
  static void setPrefix(const std::string& prefix) { Logger::Output().prefix = prefix; }
  static void resetPrefix() { Logger::Output().prefix = Logger::Output().defaultPrefix; }
  static void setOutputDirectory(const std::filesystem::path& directory) { Logger::Output().directory = directory; }
  static void resetOutputDirectory() { Logger::Output().directory = Logger::Output().defaultDirectory; }
};
