import {
  type Accessor,
  createEffect,
  createMemo,
  createResource,
  createSignal,
  onCleanup,
} from "solid-js";
import { isDay, todayIso } from "../../../platform/accounting/records/days";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { ValidationError } from "../../../platform/accounting/records/refusals";
import { useDatabase } from "../../data/context";
import type { DraftController } from "../../forms/draft-controller";
import { hasEntityFieldValue } from "../../forms/entities/form-values";
import { draftPathKey, type FieldPath } from "../../forms/schema/field-path";
import { createTask } from "../../forms/task";
import { untilRead } from "../../foundation/pause";
import { type Fields, textOf } from "../../foundation/values";
import type { UnsavedWork } from "../../state/unsaved-work";
import { chargesVatSql } from "./charges-vat-sql";
import {
  changeField,
  conflictsOf,
  type DataDraft,
  draftData,
  type Edit,
  insisted,
  knownOf,
  patchOf,
  taxSwitch,
  unsaved,
  valueAt,
  withoutMessages,
  withoutSaved,
  withTaxSwitch,
} from "./data-draft";
import { textOfDraft, textOfField, unreadableTexts } from "./form-field";
import { loadDataFields } from "./schemas";

const SAVED_SHOWN = 1200;
const DATA = "data";

/** Messages by the key of their field. */
export type Messages = ReadonlyMap<string, readonly string[]>;

/** What the user changed in the data of a piece, and its way to the books; forms come and go on it. */
export function createDataWork(
  unsavedWork: UnsavedWork,
  detail: Accessor<DocumentDetail | undefined>,
  /** Somebody may approve the piece while its correction waits. */
  isEditable: Accessor<boolean>,
  /** Brings the fields into sight that weren't taken. */
  show: () => void,
) {
  const database = useDatabase();
  const saving = createTask();
  const [entered, setEntered] = createSignal<DataDraft>(
    new Map(unsavedWork.read<[string, Edit][]>(DATA)),
  );
  /** Corrections as they were found in the store: they may belong to another window. */
  let found = entered();
  const [refused, setRefused] = createSignal<Messages>(new Map());
  /** What a press of "Sauvegarder" met, until its fields are on screen. */
  const [met, setMet] = createSignal<Messages>();
  /** Where keys were at that press. */
  let pressedIn: Element | null = null;
  /** What came along with the known name in a field, until another one stands there. */
  let brought: { readonly by: string; readonly edits: ReadonlySet<Edit> } | undefined;
  const [error, setError] = createSignal<string>();
  const [isSaved, setSaved] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  const stored = () => detail()?.source_file?.extract_json ?? {};
  const isTaxOpen = () => typeof valueAt(stored(), taxSwitch) !== "boolean";
  const vat = database.rows(() => {
    const { date_facture, date_frais } = draftData(stored(), entered());
    const day = [date_facture, date_frais].map((one) => textOf(one)).find(isDay);
    return detail() && isTaxOpen() ? chargesVatSql(day ?? todayIso()) : undefined;
  });
  const chargesVat = () => vat.value()?.[0]?.charges_vat !== false;
  const draft = createMemo(() => (detail() ? unsaved(entered(), stored()) : entered()));
  const keep = (left: DataDraft) => unsavedWork.write(DATA, left.size > 0 ? [...left] : undefined);
  createEffect(() => keep(draft()));
  const lostIn = () =>
    (draft().size > 0 && !isEditable() && detail()?.document.nature) || undefined;
  const [lostFields] = createResource(lostIn, (nature) => loadDataFields(database, nature));
  const lost = () =>
    lostIn() && !lostFields.error ? textOfDraft(lostFields.latest ?? [], draft()) : undefined;
  onCleanup(() => clearTimeout(timer));

  const readAgain = async (): Promise<DataDraft> =>
    new Map(await unsavedWork.readAgain<[string, Edit][]>(DATA));

  /** What its own window has given up is given up here too, unless somebody went on with it. */
  async function dropGivenUp() {
    if (![...draft()].some(([key, edit]) => found.get(key) === edit)) return;
    const left = await readAgain();
    setEntered(
      (now) => new Map([...now].filter(([key, edit]) => left.has(key) || found.get(key) !== edit)),
    );
  }
  window.addEventListener("focus", dropGivenUp);
  onCleanup(() => window.removeEventListener("focus", dropGivenUp));

  function refuse(reasons: Messages) {
    setRefused(reasons);
    // Whoever types elsewhere by now isn't led back.
    const { activeElement: now } = document;
    if (now === pressedIn || !now?.matches("input, textarea")) setMet(reasons);
    show();
  }

  async function save(isBehind = false): Promise<void> {
    const { document, source_file: file } = detail() ?? {};
    if (!document || !file || draft().size === 0) return;
    setError(undefined);
    setRefused(new Map());
    const fields = await loadDataFields(database, document.nature);
    await vat.arrived();
    const wrong = unreadableTexts(fields, draft());
    if (wrong.size > 0) return refuse(wrong);
    // Held back once, so that nobody's correction is written over unseen.
    const conflicts = conflictsOf(draft(), stored());
    const held = new Set(conflicts.map(({ path }) => draftPathKey(path)));
    const free: DataDraft = new Map([...draft()].filter(([key]) => !held.has(key)));
    const sent = withTaxSwitch(free, stored(), chargesVat());
    // The form may have put it otherwise than the books hold it.
    const saved: DataDraft = new Map([...sent, ...free]);
    const notes = conflicts.map(({ path }) => {
      const there = textOfField(fields, path, valueAt(stored(), path));
      return [draftPathKey(path), [`Modifié entre-temps\u00a0: ${there}`]] as const;
    });
    setEntered(insisted(draft(), stored()));
    if (notes.length > 0) refuse(new Map(notes));
    const isRead = notes.length > 0 ? untilRead() : undefined;
    if (sent.size === 0) return isRead;
    const known = isBehind ? undefined : { extract_json: knownOf(sent) };
    const patch = { extract_json: patchOf(sent) };
    const result = await database.patchEntity("source_file", file.id, patch, { known });
    if (!result.ok && result.code === "outdated") {
      // Somebody else's correction hasn't come to this screen yet.
      await database.loadDocument(document.id, { force: true });
      return save(true);
    }
    if (!result.ok) return place(result.error, result.validationErrors);
    // The screen may be gone by now, and its effects with it.
    keep(withoutSaved(entered(), saved));
    setEntered((now) => withoutSaved(now, saved));
    setSaved(true);
    clearTimeout(timer);
    timer = setTimeout(() => setSaved(false), SAVED_SHOWN);
    return isRead;
  }

  function change(path: FieldPath, value: unknown) {
    const isRenamed = brought?.by === draftPathKey(path);
    const left = [...draft()].filter(([, edit]) => !isRenamed || !brought?.edits.has(edit));
    if (isRenamed) brought = undefined;
    setEntered(changeField(new Map(left), stored(), path, value));
    setRefused((now) => withoutMessages(now, path));
    setError(undefined);
    setSaved(false);
  }

  /** A refusal stands beside the field that it names, or that alone was changed. */
  function place(reason: string, problems: readonly ValidationError[] = []) {
    const [only] = draft().size === 1 ? [...draft().keys()] : [];
    const named = problems.filter(({ loc }) => loc.length > 0);
    if (named.length > 0) refuse(new Map(named.map(({ loc, msg }) => [loc.join("."), [msg]])));
    else if (only) refuse(new Map([[only, [reason]]]));
    else setError(reason);
  }

  const controller: DraftController = {
    dirtyCount: () => draft().size,
    isSaving: saving.running,
    isSaved,
    error,
    lost,
    save() {
      pressedIn = document.activeElement;
      void saving.start(() => save());
    },
    cancel() {
      if (saving.running()) return undefined;
      const dropped = draft();
      setEntered(new Map());
      setRefused(new Map());
      setError(undefined);
      return () => {
        const back = new Map([...dropped, ...draft()]);
        // The screen may be gone by now, and its effects with it.
        keep(back);
        setEntered(back);
      };
    },
  };
  return {
    controller,
    refused,
    met,
    /** Its fields are on screen: each press leads there once. */
    endMet: () => void setMet(undefined),
    /** Brings into sight what was typed in another window. */
    async takeUp() {
      const left = await readAgain();
      found = new Map([...found, ...left]);
      setEntered(new Map([...left, ...draft()]));
    },
    /** By the key of a field, or of a record of which a part was changed. */
    isChanged: (key: string) =>
      [...draft().keys()].some((one) => one === key || one.startsWith(`${key}.`)),
    /** The data as they stand on screen. */
    data: createMemo(() => draftData(stored(), draft())),
    /** Nobody has said yet whether its amounts bear VAT, which would count. */
    asksRate: () => isTaxOpen() && chargesVat(),
    change,
    /** A known name was chosen: what is known besides stands in the fields beside it. */
    take(path: FieldPath, { hint: _, ...row }: Fields) {
      const [name = "", ...place] = path.toReversed();
      change(path, row[name]);
      const before = new Set(draft().values());
      for (const [key, value] of Object.entries(row)) {
        if (key !== name && hasEntityFieldValue(value)) change([...place.toReversed(), key], value);
      }
      const edits = [...draft().values()].filter((edit) => !before.has(edit));
      brought = { by: draftPathKey(path), edits: new Set(edits) };
    },
  };
}

export type DataWork = ReturnType<typeof createDataWork>;
