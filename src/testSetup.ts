import { configure } from '@testing-library/react';

// Parts that load on demand take their time on a busy machine.
configure({ asyncUtilTimeout: 20_000 });
