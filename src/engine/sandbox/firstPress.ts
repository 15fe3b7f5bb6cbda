/** Where in a still page its user pressed to start it, and what they saw there. */
export interface FirstPress {
  x: number;
  y: number;
  html: string;
}
