// Paints every window of the program into a folder, one PNG a class, so that all can be seen at once:
//
//   form_pictures FOLDER [SCALE]
//
// The windows look as their descriptions say: none of their handlers runs, and no records are touched.
#include <cstdio>
#include <cstdlib>

#include "platform/core/description.h"
#include "platform/core/files.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/text.h"
#include "platform/ui/application.h"

namespace {

// The first word that is no remark.
std::string_view ClassOf(std::string_view description) {
  while (description.starts_with('#') || description.starts_with('\n'))
    description.remove_prefix(std::min(description.find('\n'), description.size() - 1) + 1);
  return description.substr(0, description.find_first_of(" \r\n"));
}

// What a class inherits is described once, and belongs to the windows that derive from it.
bool HasDescendant(std::string_view type) {
  for (const TResource* description : ResourcesOfType("FORM")) {
    const TClass* other = FindClass(ClassOf(description->Bytes));
    for (other = other ? other->Parent() : nullptr; other; other = other->Parent())
      if (SameText(other->Name(), type)) return true;
  }
  return false;
}

void Silence(TCustomForm& form) {
  form.OnCreate = form.OnShow = form.OnHide = form.OnDestroy = form.OnActivate = form.OnDeactivate = form.OnResize = {};
  form.OnCloseQuery = {};
  form.OnClose = {};
}

}  // namespace

int main(int argc, char** argv) {
  const std::string folder = argc > 1 ? argv[1] : "";
  const double scale = argc > 2 ? std::atof(argv[2]) : 1;
  if (folder.empty() || scale < 0.25 || scale > 8) {
    std::fprintf(stderr, "usage: form_pictures FOLDER [SCALE]\n");
    return 2;
  }
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  TApplication application(argc, argv);
  int faults = 0;
  std::string at;
  application.OnException = [&](TObject*, const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", at.c_str(), error.what());
    ++faults;
  };
  const std::string home = TempFileName();
  ForceDirectories(home);
  SetProgramFile(home + "/paddora");
  ForceDirectories(folder);

  // All first: they refer to each other's pictures and data sources.
  std::vector<TOwned<TComponent>> roots;
  for (const TResource* description : ResourcesOfType("FORM")) {
    at = ClassOf(description->Bytes);
    if (HasDescendant(at)) continue;
    const TClass* type = FindClass(at);
    auto* root = type ? dynamic_cast<TComponent*>(type->Create(nullptr)) : nullptr;
    if (!root) {
      std::fprintf(stderr, "%s: cannot be made without what it works on\n", at.c_str());
      continue;
    }
    roots.emplace_back(root);
    try {
      if (root->Components().empty()) ReadDescriptionOf(*root);  // the data module reads its own when it is made
    } catch (const std::exception& error) {
      application.HandleException(error);
    }
  }

  int pictures = 0;
  for (auto& root : roots) {
    auto* form = dynamic_cast<TCustomForm*>(root.get());
    if (!form) continue;
    at = form->ClassName();
    try {
      Silence(*form);
      form->SetWindowState(wsNormal);
      form->Show();
      PictureOf(*form, scale).SaveToFile(folder + "/" + at + ".png");
      form->Hide();
      ++pictures;
    } catch (const std::exception& error) {
      application.HandleException(error);
    }
  }
  roots.clear();
  RemoveDirectory(home);
  std::printf("%d pictures in %s\n", pictures, folder.c_str());
  return faults ? 1 : 0;
}
