#include "app/main_form.h"

int main(int argc, char** argv) {
  TApplication application(argc, argv);
  application.SetTitle("Paddora");
  auto* form = New<TMainForm>(&application);
  form->SetCaption("Paddora");
  form->SetWindowState(wsMaximized);
  application.SetMainForm(form);
  application.Run();
}
