/*
 * Draws a gallery page of the icon sets, so that the sizes and variants of an icon can be compared
 * side by side. The names come from the JSON files next to the icon components, and an entry added
 * there shows up here without a change to this page. The lists are built once, when the module
 * loads, and the component then turns each name into a captioned figure. File and folder icons
 * take a path instead of an icon name, so sample paths are derived from the lookup tables first.
 */
import { For } from "solid-js";
import { FileIcon } from "../../kit/icons/file-icon";
import fileNames from "../../kit/icons/file-icon-names.json";
import { Icon, type IconName, type IconProps } from "../../kit/icons/icon";
import { IconV2, type IconV2Name } from "../../kit/icons/icon-v2";
import icons from "../../kit/icons/icons.json";
import iconsV2 from "../../kit/icons/icons-v2.json";
import { ProviderIcon } from "../../kit/icons/provider-icon";
import providers from "../../kit/icons/provider-names.json";
import type { Section } from "../section";
import "./icons.css";

/**
 * Object.keys is typed as string[], so the cast restores the union that the name prop expects.
 */
const names = Object.keys(icons) as IconName[];
const namesV2 = Object.keys(iconsV2) as IconV2Name[];
const sizes: IconProps["size"][] = ["small", "normal", "large"];

/**
 * Takes the first name of each entry, and an entry with an empty list adds nothing. If both tables
 * share a key, the extension entry replaces the file name entry. A name that contains a dot, or
 * that starts with lower-case letters followed by "file", stays as it is, as "makefile" does.
 * Another one is taken for a bare extension and gets a stem, so "ts" becomes "a.ts". Different
 * entries can give the same path, which is why the page passes this list through a Set.
 */
const files = Object.values({ ...fileNames.fileNames, ...fileNames.fileExtensions })
  .flatMap(([name]) => name ?? [])
  .map((name) => (/^(\.|.*\.|[a-z]+file)/.test(name) ? name : `a.${name}`));
const folders = Object.values(fileNames.folderNames).flatMap(([name]) => name ?? []);

function Icons() {
  return (
    <>
      <div class="icons-grid">
        <For each={names}>
          {(name) => (
            <figure>
              <div>
                <For each={sizes}>{(size) => <Icon name={name} size={size} />}</For>
              </div>
              <figcaption>{name}</figcaption>
            </figure>
          )}
        </For>
      </div>

      <h2>Second set</h2>
      <div class="icons-grid">
        <For each={namesV2}>
          {(name) => (
            <figure>
              <div>
                <IconV2 name={name} size="small" />
                <IconV2 name={name} />
                <IconV2 name={name} size="large" />
              </div>
              <figcaption>{name}</figcaption>
            </figure>
          )}
        </For>
      </div>

      <h2>Providers</h2>
      <div class="icons-grid">
        <For each={providers}>
          {(id) => (
            <figure>
              <div>
                <ProviderIcon id={id} />
                <ProviderIcon id={id} style={{ width: "20px", height: "20px" }} />
              </div>
              <figcaption>{id}</figcaption>
            </figure>
          )}
        </For>
      </div>

      <h2>Files and folders</h2>
      <div class="icons-grid">
        <For each={[...new Set(files)]}>
          {(path) => (
            <figure>
              <div>
                <FileIcon node={{ path, type: "file" }} />
                <FileIcon node={{ path, type: "file" }} mono />
              </div>
              <figcaption>{path}</figcaption>
            </figure>
          )}
        </For>
        <For each={["dossier", ...folders]}>
          {(path) => (
            <figure>
              <div>
                <FileIcon node={{ path, type: "directory" }} />
                <FileIcon node={{ path, type: "directory" }} expanded />
                <FileIcon node={{ path, type: "directory" }} mono />
              </div>
              <figcaption>{path}</figcaption>
            </figure>
          )}
        </For>
      </div>
    </>
  );
}

export default { title: "Icons", component: Icons } satisfies Section;
