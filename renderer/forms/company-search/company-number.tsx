import { For } from "solid-js";
import "./company-number.css";

const groupsOf = (number: string) => {
  const [, key, siren = "", office] = /^(FR\d\d)?(\d{9})(\d{5})?$/.exec(number) ?? [];
  return siren ? [key, ...(siren.match(/.{3}/g) ?? []), office].filter(Boolean) : [number];
};

/** A SIREN, SIRET or VAT number: read in groups, copied as the plain number. */
export function CompanyNumber(props: { number: string; class?: string }) {
  return (
    <span class={`company-number ${props.class ?? ""}`}>
      <For each={groupsOf(props.number)}>{(group) => <span>{group}</span>}</For>
    </span>
  );
}
