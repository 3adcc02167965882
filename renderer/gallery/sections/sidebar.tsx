import type { JSX } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { OutlineIconName } from "../../kit/icons/outline-icons";
import type { Section } from "../section";
import "./canon.css";

function Row(props: {
  icon: OutlineIconName;
  kind?: string;
  level?: number;
  count?: string;
  active?: boolean;
  children: JSX.Element;
}) {
  return (
    <button
      type="button"
      class="tolvo-canon-sidebar-row"
      data-kind={props.kind}
      data-active={props.active ? "true" : undefined}
      style={{ "--level": props.level }}
    >
      <OutlineIcon name={props.icon} />
      <span class="tolvo-canon-sidebar-label">{props.children}</span>
      <span class="tolvo-canon-sidebar-meta">{props.count}</span>
    </button>
  );
}

const Sidebar = () => (
  <div class="canon-sidebar">
    <label class="tolvo-canon-sidebar-search">
      <OutlineIcon name="search" />
      <input type="search" placeholder="Rechercher..." />
    </label>
    <Row icon="folder-open" kind="section" count="214">
      Pièces (Global)
    </Row>
    <Row icon="folder" kind="folder" level={1} count="41">
      Septembre
    </Row>
    <Row icon="file-text" level={2} active>
      Grands Moulins F-10482.pdf
    </Row>
    <p class="tolvo-canon-sidebar-child">Aucune session</p>
  </div>
);

export default { title: "Sidebar", component: Sidebar } satisfies Section;
