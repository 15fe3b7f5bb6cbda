import { useEffect, useState } from 'react';
import { isRecord } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { createTabDrafts } from '../../engine/tabDrafts';
import { translate } from '../../i18n/translate';
import {
  changeForm,
  type FieldGroups,
  type FormEdits,
  isContested,
  isEdited,
  mergeForm,
  removeSaved,
} from './formEdits';
import { showToast } from './ToastHost';
import { useStore } from './useStore';

type AnyEdits = FormEdits<object>;

const noEdits: AnyEdits = { before: {}, typed: {} };

const STORAGE_KEY = 'tolva-form-drafts';

const drafts = createTabDrafts(
  STORAGE_KEY,
  (value): value is AnyEdits => isRecord(value) && isRecord(value.before) && isRecord(value.typed),
);

const openDraft = (key: string) => ({
  get: () => drafts.get()[key] ?? noEdits,
  set: (edits: AnyEdits) => drafts.set({ [key]: isEdited(edits) ? edits : undefined }),
  subscribe: drafts.subscribe,
});

export interface SyncedFormOptions<Form> {
  groups?: FieldGroups<Form>;
  /** Written texts. If one was also changed elsewhere, the user chooses between the versions. */
  texts?: readonly (keyof Form)[];
  /** Keeps unsaved input under this key when the form closes or the page reloads. */
  draftKey?: string;
}

/**
 * A form for values that can also change elsewhere: in another window, on another device or by a
 * bot. Fields that the user has not changed follow the saved values.
 */
export function useSyncedForm<Form extends object>(
  saved: Form,
  { groups, texts = [], draftKey }: SyncedFormOptions<Form> = {},
) {
  const [store] = useState(() => (draftKey ? openDraft(draftKey) : createStore(noEdits)));
  const edits = useStore(store, (all) => all) as FormEdits<Form>;
  const [isRestored, setRestored] = useState(() => isEdited(store.get()));
  const [isSaved, setSaved] = useState(false);
  const [isChoosing, setChoosing] = useState(false);
  // Reads the store, because the user may type while a request is running.
  const getEdits = () => store.get() as FormEdits<Form>;
  const isDraft = draftKey !== undefined;

  useEffect(() => {
    return () => {
      if (!isDraft || !isEdited(store.get())) return;
      showToast(translate('Введённое не сохранено. Оно ждёт вас там же.'));
    };
  }, [store, isDraft]);

  const change = (fields: Partial<Form>) => {
    store.set(changeForm(saved, getEdits(), fields, groups));
    setSaved(false);
  };

  return {
    form: mergeForm(saved, edits, groups),
    change,
    isEdited: isEdited(edits),
    /** True after saving, until the next change. */
    isSaved,
    setSaved,
    /** Whether the form opened with input that was not saved the last time. */
    isRestored,
    discard() {
      store.set(noEdits);
      setRestored(false);
    },
    /** The saved version of a text if the user has to choose between it and their own. */
    getOtherVersion: (field: keyof Form): string | null =>
      isChoosing && isContested(saved, edits, field) ? String(saved[field]) : null,
    takeOtherVersion(field: keyof Form) {
      const { before, typed } = getEdits();
      const version = { [field]: saved[field] };
      store.set({ before: { ...before, ...version }, typed: { ...typed, ...version } });
    },
    keepOwnVersion(field: keyof Form) {
      const { before, typed } = getEdits();
      store.set({ before: { ...before, [field]: saved[field] }, typed });
    },
    /**
     * Merges the user's changes into the values as they are now, and sends the result. Resolves to
     * false if the user first has to choose between two versions of a text, or if `send` resolves
     * to false because it has shown an error itself. For forms with texts, `loadSaved` must also
     * update the values that the form gets.
     */
    async save(
      loadSaved: () => Promise<Form>,
      send: (form: Form) => Promise<unknown>,
    ): Promise<boolean> {
      setSaved(false);
      const current = await loadSaved();
      const sentEdits = getEdits();
      const mustChoose = texts.some((field) => isContested(current, sentEdits, field));
      setChoosing(mustChoose);
      if (mustChoose) return false;
      const sent = mergeForm(current, sentEdits, groups);
      if ((await send(sent)) === false) return false;
      store.set(removeSaved(getEdits(), sentEdits, sent));
      setRestored(false);
      setSaved(true);
      return true;
    },
  };
}

export type SyncedForm<Form extends object> = ReturnType<typeof useSyncedForm<Form>>;
