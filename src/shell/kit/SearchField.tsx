import { Search } from 'lucide-react';
import type { Ref } from 'react';
import './SearchField.css';

interface SearchFieldProps {
  /** What is searched: its name for screen readers, and what an empty field says. */
  label: string;
  /** What an empty field says instead. */
  placeholder?: string;
  value: string;
  onChange: (value: string) => void;
  /** The key that leads here. */
  hint?: string;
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
