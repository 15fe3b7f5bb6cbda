/*
 * Shows the line differences between the version on display and a base version that the user can
 * choose. `DiffView` handles lists that are too short and otherwise mounts `Comparison`, which
 * holds the chosen base as state. `Comparison` passes both codes to `diffRows` and renders its
 * rows through `DiffLine`, or a message if nothing was added or removed.
 */
import { memo, useMemo, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectBox } from '../../../shell/kit/SelectBox';
import type { CanvasArtifact } from '../artifacts';
import { type DiffRow, diffRows } from './diffRows';
import { VersionOptions } from './VersionOptions';
import './DiffView.css';

/**
 * There is no sign for `gap`, because `DiffLine` returns before the lookup for such rows.
 */
const signs = { add: '+', del: '−', same: ' ' };

function DiffLine({ row }: { row: DiffRow }) {
  const { t } = useI18n();
  if (row.kind === 'gap') {
    return (
      <div className="canvas-seq77__diff-gap" data-diff-row-seq77="gap">
        {t('… без изменений: {value0} стр.', { value0: row.hidden })}
      </div>
    );
  }
  // An added row has no `oldNo` and a removed row has no `newNo`, so that column stays empty and
  // the other one keeps its place. An empty line is rendered as a space, so its span still has
  // text.
  return (
    <div className={`canvas-seq77__diff-row is-${row.kind}`} data-diff-row-seq77={row.kind}>
      <span className="canvas-seq77__ln">{row.oldNo}</span>
      <span className="canvas-seq77__ln">{row.newNo}</span>
      <span className="canvas-seq77__sign" aria-hidden="true">
        {signs[row.kind]}
      </span>
      <span>{row.text || ' '}</span>
    </div>
  );
}

interface DiffViewProps {
  artifacts: CanvasArtifact[];
  /** The index of the shown version. */
  index: number;
}

function Comparison({ artifacts, index }: DiffViewProps) {
  const { t } = useI18n();
  // Starts with the version before the shown one, so index 3 is compared with 2. Index 0 has no
  // predecessor and starts with 1, which exists because `DiffView` requires two versions. This
  // value is read on mount only.
  const [base, setBase] = useState(index > 0 ? index - 1 : 1);
  const older = artifacts[base];
  const shown = artifacts[index];
  // Comparing can take hundreds of milliseconds, so the result is kept until one of the two
  // artifact objects is replaced. A missing artifact counts as empty text.
  const { rows, added, removed } = useMemo(
    () => diffRows(older?.code ?? '', shown?.code ?? ''),
    [older, shown],
  );
  return (
    <div
      className="canvas-seq77__diff"
      data-canvas-diff-seq77=""
      data-canvas-diff-added-seq77={added}
      data-canvas-diff-removed-seq77={removed}
    >
      <div className="canvas-seq77__diff-head">
        <label>
          <span>{t('Сравнить с')}</span>
          <SelectBox
            toolbarClass="canvas-seq77__diff-base"
            data-canvas-diff-base-seq77=""
            value={base}
            onChange={(event) => setBase(Number(event.target.value))}
          >
            <VersionOptions artifacts={artifacts} except={index} />
          </SelectBox>
        </label>
        <span>{`v${older?.version} → v${shown?.version}`}</span>
        <span className="canvas-seq77__diff-stat is-add">{`+${added}`}</span>
        <span className="canvas-seq77__diff-stat is-del">{`−${removed}`}</span>
      </div>
      {added + removed === 0 ? (
        <p className="canvas-seq70__status" role="status">
          {t('Код обеих версий одинаковый.')}
        </p>
      ) : (
        <section
          className="canvas-seq77__diff-body"
          aria-label={t('Различия в коде')}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard
          tabIndex={0}
        >
          <pre>
            {rows.map((row, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a comparison never change
              <DiffLine key={at} row={row} />
            ))}
          </pre>
        </section>
      )}
    </div>
  );
}

/** Compares the shown version with another one, line by line. */
export const DiffView = memo(function DiffView({ artifacts, index }: DiffViewProps) {
  // The hook has to stay above the early return, because React needs the same hooks in the same
  // order on each render.
  const { t } = useI18n();
  if (artifacts.length < 2) {
    return (
      <p className="canvas-seq70__status" role="status" data-canvas-diff-empty-seq77="">
        {t('Пока только одна версия — сравнивать не с чем.')}
      </p>
    );
  }
  // The key resets the comparison to the previous version when another version is shown.
  return <Comparison key={index} artifacts={artifacts} index={index} />;
});
