/**
 * Builds HTML that several templates share; `renderOptions` inserts its labels without escaping.
 */
export const cardList = '<div id="list" class="cards"></div>';

export const renderOptions = (labels: Record<string, string>): string =>
  Object.entries(labels)
    .map(([value, label]) => `<option value="${value}">${label}</option>`)
    .join('');
