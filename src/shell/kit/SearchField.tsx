/*
 * Renders a controlled search input with an icon and an optional shortcut hint. The text lives in
 * the parent: an edit goes out through `onChange`, and the input keeps it only if it comes back as
 * `value`.
 */
import { Search } from 'lucide-react';
import type { Ref } from 'react';
import './SearchField.css';

interface SearchFieldProps {
  /** The accessible name, and the placeholder by default. */
  label: string;
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
  /** The keyboard shortcut that focuses the field. */
  hint?: string;
  /**
   * Points at the inner `<input>`, so that a parent can focus it.
   */
  ref?: Ref<HTMLInputElement>;
}

export function SearchField({
  label,
  placeholder = label,
  value,
  onChange,
  hint,
  ref,
}: SearchFieldProps) {
  return (
    <label className="search-field">
      <Search aria-hidden="true" />
      <input
        ref={ref}
        type="search"
        className="text-input"
        placeholder={placeholder}
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {hint && <kbd>{hint}</kbd>}
    </label>
  );
}
