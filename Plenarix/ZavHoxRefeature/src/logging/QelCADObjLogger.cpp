/*
 * Chooses the paths of OBJ export files and opens and closes them. A caller takes the path from
 * getFullPath, hands it to Open, writes, and passes both to Close, which logs how it went.
 */
#include "QelCADObjLogger.h"

#include <locale>

#include "VopLoggerInterface.h"
#include "ZavTemporaryFile.h"

namespace {

std::filesystem::path TemporaryFolder() {
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::temp_directory_path(error);
  return error ? std::filesystem::path(".") : folder;
}

}  // namespace

QelCADObjOutput::QelCADObjOutput(const std::string& folder, const std::string& prefix)
    : defaultDirectory(TemporaryFolder() / folder),
      defaultPrefix(prefix),
      directory(defaultDirectory),
      prefix(prefix) {}

std::filesystem::path QelCADObjOutput::getFullPath(const std::string& name) const {
  return directory / (prefix + name + (name.ends_with(".obj") ? "" : ".obj"));
}

std::ofstream QelCADObjOutput::Open(const std::filesystem::path& path) const {
  const bool isShared = directory == defaultDirectory;
  // The default folder lies under the temporary one, and its files go through
  // ZavMakeTemporaryFile; a folder set elsewhere is created on demand.
  if (!isShared && path.has_parent_path()) std::filesystem::create_directories(path.parent_path());
  std::ofstream file;
  if (!isShared || ZavMakeTemporaryFile(path))
    file.open(path);
  else
    file.setstate(std::ios::failbit);
  // Numbers get a dot as decimal separator whatever the global locale.
  file.imbue(std::locale::classic());
  return file;
}

void QelCADObjOutput::Close(std::ofstream& file, const std::filesystem::path& path, const std::string& what,
                            int verbosity) const {
  file.close();
  const std::filesystem::path absolute = std::filesystem::absolute(path);
  // Tested after close, so a failed open, write or final flush ends in the error message.
  if (file)
    VopLoggerInterface::log_info(verbosity + 1) << what << " was exported to " << absolute << std::endl;
  else
    VopLoggerInterface::log_error(verbosity) << what << " could not be exported to " << absolute << std::endl;
}
