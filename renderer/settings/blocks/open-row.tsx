import { createUniqueId, type ParentProps } from "solid-js";
import { IconButton } from "../../kit/button/icon-button";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import "./open-row.css";

interface SettingsOpenRowProps extends ParentProps {
  /** Id of the record that it stands for. */
  record: string;
  title: string;
  description: string;
  onOpen: () => void;
}

/** A row of a list that leads to a part of the tab, wherever it is pressed but on its own controls. */
export function SettingsOpenRow(props: SettingsOpenRowProps) {
  const titleId = createUniqueId();
  return (
    <div class="settings-open-row">
      <SettingsRow title={props.title} titleId={titleId} description={props.description}>
        {props.children}
        <IconButton
          icon="chevron-right"
          data-record={props.record}
          variant="ghost"
          aria-label="Détail"
          aria-describedby={titleId}
          onClick={() => props.onOpen()}
        />
      </SettingsRow>
    </div>
  );
}
