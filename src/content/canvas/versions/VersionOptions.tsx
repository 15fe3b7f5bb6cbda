import { type CanvasArtifact, defaultArtifactTitle } from '../artifacts';
import { groupVersions } from './groupVersions';

interface VersionOptionsProps {
  artifacts: CanvasArtifact[];
  /** The index of a version to leave out. */
  except?: number;
  /** Returns additional labels for a version. */
  getNotes?: (artifact: CanvasArtifact, at: number) => (string | false)[];
}

/**
 * The `<option>` elements for the versions. Versions with the same subject, such as the title of
 * a page, form a group if there are several subjects.
 */
export function VersionOptions({ artifacts, except, getNotes = () => [] }: VersionOptionsProps) {
  const [first] = artifacts;
  const groups = groupVersions(artifacts).map(({ subject, versions }) => ({
    label: subject || (first && defaultArtifactTitle(first)),
    options: versions
      .filter(({ at }) => at !== except)
      .map(({ at, artifact }) => (
        <option key={artifact.id} value={at}>
          {[`v${artifact.version}`, ...getNotes(artifact, at)].filter(Boolean).join(' · ')}
        </option>
      )),
  }));
  if (groups.length === 1) return groups[0]?.options;
  return groups.map(
    ({ label, options }) =>
      options.length > 0 && (
        <optgroup key={options[0]?.key} label={label}>
          {options}
        </optgroup>
      ),
  );
}
