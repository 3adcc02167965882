import { DeclarationWorkspace } from "../../declarations/workspace";
import { DocumentView } from "../../document/document-view";
import { ActionView } from "../../workflow/workflow-screen";
import { ViewFileTab } from "./view-file-tab";

/** The large screens that the side panel shows, each with a folder of its own. */
export const screens = {
  piece: DocumentView,
  analytics: ViewFileTab,
  plan: ActionView,
  declarations: DeclarationWorkspace,
};
