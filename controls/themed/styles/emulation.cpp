#include "controls/themed/styles/emulation.h"

#include "controls/themed/styles/style_file.h"

namespace themed {

namespace {

TThemeManager* active = nullptr;

template <class F>
HRESULT Attempt(F work) {
  try {
    return work(), S_OK;
  } catch (...) {
    return E_FAIL;
  }
}

// A function that says whether the active manager's operation went well. The table's entry decides the arguments.
template <auto Operation, class... Arguments>
HRESULT Outcome(Arguments... arguments) {
  return active ? Attempt([&] { (active->*Operation)(arguments...); }) : E_FAIL;
}

// A function that gives the operation's own answer, or an empty one.
template <auto Operation, class Result, class... Arguments>
Result Answer(Arguments... arguments) {
  Result result{};
  if (active) Attempt([&] { result = (active->*Operation)(arguments...); });
  return result;
}

HRESULT CloseThemeData(HTHEME handle) {
  if (!IsTheme(handle)) return E_FAIL;
  auto* const theme = static_cast<TTheme*>(handle);
  return Attempt([&] { active && theme->Manager() == active ? active->CloseThemeData(handle) : delete theme; });
}

TThemeFunctions MakeTable() {
  using M = TThemeManager;
  TThemeFunctions table{};
  table.DrawThemeBackground = Outcome<&M::DrawThemeBackground>;
  table.DrawThemeEdge = Outcome<&M::DrawThemeEdge>;
  table.DrawThemeIcon = Outcome<&M::DrawThemeIcon>;
  table.DrawThemeParentBackground = Outcome<&M::DrawThemeParentBackground>;
  table.DrawThemeText = Outcome<&M::DrawThemeText>;
  table.EnableThemeDialogTexture = Outcome<&M::EnableThemeDialogTexture>;
  table.EnableTheming = Outcome<&M::EnableTheming>;
  table.GetCurrentThemeName = Outcome<&M::GetCurrentThemeName>;
  table.GetThemeBackgroundContentRect = Outcome<&M::GetThemeBackgroundContentRect>;
  table.GetThemeBackgroundExtent = Outcome<&M::GetThemeBackgroundExtent>;
  table.GetThemeBackgroundRegion = Outcome<&M::GetThemeBackgroundRegion>;
  table.GetThemeBool = Outcome<&M::GetThemeBool>;
  table.GetThemeColor = Outcome<&M::GetThemeColor>;
  table.GetThemeDocumentationProperty = Outcome<&M::GetThemeDocumentationProperty>;
  table.GetThemeEnumValue = Outcome<&M::GetThemeEnumValue>;
  table.GetThemeFilename = Outcome<&M::GetThemeFilename>;
  table.GetThemeFont = Outcome<&M::GetThemeFont>;
  table.GetThemeInt = Outcome<&M::GetThemeInt>;
  table.GetThemeIntList = Outcome<&M::GetThemeIntList>;
  table.GetThemeMargins = Outcome<&M::GetThemeMargins>;
  table.GetThemeMetric = Outcome<&M::GetThemeMetric>;
  table.GetThemePartSize = Outcome<&M::GetThemePartSize>;
  table.GetThemePosition = Outcome<&M::GetThemePosition>;
  table.GetThemePropertyOrigin = Outcome<&M::GetThemePropertyOrigin>;
  table.GetThemeRect = Outcome<&M::GetThemeRect>;
  table.GetThemeString = Outcome<&M::GetThemeString>;
  table.GetThemeSysFont = Outcome<&M::GetThemeSysFont>;
  table.GetThemeSysInt = Outcome<&M::GetThemeSysInt>;
  table.GetThemeSysString = Outcome<&M::GetThemeSysString>;
  table.GetThemeTextExtent = Outcome<&M::GetThemeTextExtent>;
  table.GetThemeTextMetrics = Outcome<&M::GetThemeTextMetrics>;
  table.HitTestThemeBackground = Outcome<&M::HitTestThemeBackground>;
  table.SetWindowTheme = Outcome<&M::SetWindowTheme>;

  table.GetThemeAppProperties = Answer<&M::GetThemeAppProperties>;
  table.GetThemeSysBool = Answer<&M::GetThemeSysBool>;
  table.GetThemeSysColor = Answer<&M::GetThemeSysColor>;
  table.GetThemeSysColorBrush = Answer<&M::GetThemeSysColorBrush>;
  table.GetThemeSysSize = Answer<&M::GetThemeSysSize>;
  table.GetWindowTheme = Answer<&M::GetWindowTheme>;
  table.IsThemePartDefined = Answer<&M::IsThemePartDefined>;
  table.OpenThemeData = Answer<&M::OpenThemeData>;

  table.CloseThemeData = CloseThemeData;
  table.IsAppThemed = [] { return true; };
  table.IsThemeActive = [] { return active != nullptr; };
  table.IsThemeDialogTextureEnabled = [](TWinControl*) { return Answer<&M::IsThemeDialogTextureEnabled, bool>(); };
  table.SetThemeAppProperties = [](unsigned flags) { Outcome<&M::SetThemeAppProperties>(flags); };
  return table;
}

}  // namespace

const TThemeFunctions& EmulatedFunctions() {
  static const TThemeFunctions table = MakeTable();
  return table;
}

TThemeManager* CreateThemeManager(const std::string& file_name) {
  auto manager = std::make_unique<TWindowsXPThemeManager>();
  return Failed(Attempt([&] { manager->LoadTheme(file_name); })) ? nullptr : manager.release();
}

HRESULT FreeThemeManager(TThemeManager* manager) {
  if (manager == active) DeactivateThemeManager();
  delete manager;
  return S_OK;
}

HRESULT ActivateThemeManager(TThemeManager* manager, std::u16string_view scheme) {
  if (!manager) return E_FAIL;
  return Attempt([&] {
    if (manager == active) return manager->SetColorScheme(scheme);
    manager->Activate(scheme);
    if (TThemeManager* before = std::exchange(active, manager)) before->Deactivate();
  });
}

void DeactivateThemeManager() {
  if (TThemeManager* before = std::exchange(active, nullptr)) Attempt([&] { before->Deactivate(); });
}

TThemeManager* GetActiveThemeManager() { return active; }

}  // namespace themed
