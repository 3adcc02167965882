/*
 * Deletes a company after the user has typed its SIREN, then leaves the settings for the start
 * page. The button stays disabled until the typed text, once normalized, equals the company's
 * siren, and again while the deletion runs. As the component may be disposed of during that time,
 * it remembers this and skips the navigation.
 */
import { useNavigate } from "@solidjs/router";
import { createSignal, onCleanup } from "solid-js";
import { normalizeSiren } from "../../../forms/company-search/identity";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { announce } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { TolvoTextInput } from "../../../kit/text-field/tolvo-text-input";
import { useLayout } from "../../../state/layout/context";
import { SettingsSection } from "../../blocks/blocks";
import "./delete-company.css";

export function DeleteCompany(props: { siren: string }) {
  const platform = usePlatform();
  const layout = useLayout();
  const dialog = useDialog();
  const navigate = useNavigate();
  // Holds the text as typed; it is normalized just for the comparison, so the field doesn't change
  // under the user's hands.
  const [typed, setTyped] = createSignal("");
  const task = createTask();

  let isLeft = false;
  // Runs when the section is disposed of, for instance when the page shows another company. The
  // task itself isn't stopped by that and carries on to the end of the deletion.
  onCleanup(() => {
    isLeft = true;
  });

  const remove = () =>
    task.start(async () => {
      // The window may show a workspace of it.
      layout.projects.close(await platform.getCompanyWorkingDir(props.siren));
      // If this rejects, neither the announcement nor the navigation happens, and the user stays
      // on the page.
      await platform.deleteCompany(props.siren);
      // Sent even if the user has left, since lists of companies elsewhere still hold the deleted
      // one. No await stands between this and the check below, so the section vanishing after the
      // list is fetched again isn't mistaken for the user leaving.
      announce("companies-changed");
      // Who has gone on to another company meanwhile stays there.
      if (isLeft) return;
      dialog.close();
      navigate("/");
    });

  return (
    <SettingsSection title="Zone dangereuse">
      <SettingsRow
        title="Supprimer la société"
        description={`Saisissez le SIREN (${props.siren}) pour confirmer`}
      >
        <TolvoTextInput
          mono
          class="delete-company-siren"
          aria-label="SIREN"
          inputMode="numeric"
          placeholder={props.siren}
          value={typed()}
          onInput={(event) => setTyped(event.currentTarget.value)}
        />
        <TolvoButton
          variant="destructive"
          disabled={normalizeSiren(typed()) !== props.siren || task.running()}
          onClick={() => void remove()}
        >
          {task.running() ? "Suppression..." : "Supprimer"}
        </TolvoButton>
      </SettingsRow>
    </SettingsSection>
  );
}
