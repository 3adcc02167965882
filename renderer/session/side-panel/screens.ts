import { DeclarationWorkspace } from "../../declarations/workspace";
import { DocumentView } from "../../document/document-view";
import { ActionView } from "../../workflow/workflow-screen";
import { ViewFileTab } from "./view-file-tab";

/**
 * The large screens that the side panel shows. A sheet of plain facts stands for each one that has no
 * folder of its own yet: the screen's component goes here in its place, and takes the same properties.
 */
export const screens = {
  piece: DocumentView,
  analytics: ViewFileTab,
  plan: ActionView,
  declarations: DeclarationWorkspace,
};
