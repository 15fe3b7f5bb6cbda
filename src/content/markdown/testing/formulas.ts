const formulas = String.raw`
a' + a'' + a^{\prime}
\tilde{a} + \mathring{g} + \widetilde{ac} + \overgroup{AB}
\utilde{AB} + \undergroup{AB} + \acute{a} + \vec{F}
\Overrightarrow{AB} + \overleftarrow{AB} + \underleftarrow{AB}
\bar{y} + \breve{a} + \check{a} + \dot{a} + \ddot{a} + \grave{a} + \hat{\theta} + \widehat{ac} + \widecheck{ac}
\overline{AB} + \underline{AB} + \overbrace{AB}^{n} + \underbrace{AB}_{n} + \overlinesegment{AB}
\text{\'{a} \"{a} \={a} \.{a} \^{a} \~{a} \u{a} \v{a} \H{a} \r{a}}
( ) \lparen \rparen \lbrack \rbrack \{ \} \lbrace \rbrace
\langle x | y \rangle + \lt x \gt + \lang x \rang
| + \vert + \| + \Vert + \lvert x \rvert + \lVert x \rVert
\lceil x \rceil + \lfloor x \rfloor + \lmoustache \rmoustache + \lgroup \rgroup
\ulcorner \urcorner \llcorner \lrcorner + \llbracket \rrbracket + \lBrace \rBrace
\uparrow \downarrow \updownarrow \Uparrow \Downarrow \Updownarrow \backslash
\left( \LARGE{AB} \right)
( \big( \Big( \bigg( \Bigg(
\bigl( \Bigl( \bigm| \biggm| \Biggr) \bigr)
\left\{ \frac{a}{b} \middle| c \right\} + \left. x \right|_{0}^{1}
\begin{matrix} a & b \\ c & d \end{matrix}
\begin{pmatrix} a & b \\ c & d \end{pmatrix}
\begin{vmatrix} a & b \\ c & d \end{vmatrix}
\begin{Bmatrix} a & b \\ c & d \end{Bmatrix} + \begin{Vmatrix} a \end{Vmatrix}
\begin{bmatrix} a & b \\[1em] c & d \end{bmatrix}
\def\arraystretch{1.5} \begin{array}{c:c:c} a & b & c \\ \hline d & e & f \\ \hdashline g & h & i \end{array}
\begin{array}{cc|r} a & b & 1 \\ c & d & 2 \end{array}
x = \begin{cases} a &\text{if } b \\ c &\text{if } d \end{cases}
\begin{rcases} a &\text{if } b \\ c &\text{if } d \end{rcases} \Rightarrow e
\begin{smallmatrix} a & b \\ c & d \end{smallmatrix}
\sum_{\begin{subarray}{l} i\in\Lambda\\ 0<j<n \end{subarray}} + \sum_{\substack{0<i<m\\0<j<n}}
\begin{aligned} a&=b+c \\ d+e&=f \end{aligned}
\begin{gathered} a=b \\ e=b+c \end{gathered}
\begin{alignedat}{2} 10&x+&3&y=2 \\ 3&x+&13&y=4 \end{alignedat}
\alpha \beta \gamma \delta \epsilon \zeta \eta \theta \iota \kappa \lambda \mu \nu \xi \omicron \pi
\Alpha \Beta \Gamma \Delta \Theta \Lambda \Xi \Pi \Sigma \Upsilon \Phi \Psi \Omega
\varGamma \varDelta \varTheta \varepsilon \varkappa \vartheta \varpi \varrho \varsigma \varphi \digamma
\imath \jmath \nabla \partial \Im \Re \aleph \beth \gimel \daleth \eth \ell \hbar \hslash \wp
\text{\ae \oe \o \ss \aa \AA \i \j}
ÀÁÂÃÄÅÆÇÈÉ + αβγδεϵζηθ + ∂ ∇ ℑ ℵ ð
x_{m}^{n} + {}_a^b x + x_{a_{b_c}}
\mathrlap{\,/}{=} + \mathllap{x} + \mathclap{x} + \smash[b]{y} + \phantom{x} + \hphantom{x} + \vphantom{x}
\sum_{\mathclap{1\le i\le j\le n}} x_{ij}
x\,y + x\:y + x\;y + x\!y + x~y + x\ y + x \quad y + x\qquad y + x\kern1em y + x\hskip1em y + x\hspace{1em}y
\cancel{5} + \bcancel{5} + \xcancel{ABC} + \sout{abc} + \boxed{\pi=\frac{c}{d}} + \not =
a_{\angl n} + \phase{-78^\circ}
\forall \complement \therefore \emptyset \exists \subset \because \varnothing \nexists \supset \mapsto
\in \isin \notin \ni \notni \mid \land \lor \neg \lnot \to \gets \leftrightarrow \implies \impliedby \iff
x \in \R \cap \Z \cup \N \setminus \Complex
\sum \prod \bigotimes \bigvee \int \coprod \bigoplus \bigwedge \iint \bigcap \biguplus \iiint \oint \bigcup \bigsqcup
\int_0^\infty e^{-x^2}\,dx = \frac{\sqrt{\pi}}{2}
\int\limits_a^b + \sum\nolimits_{i=0}^n + \smallint
+ - / * \cdot \gtrdot \cdotp \intercal \centerdot \land \rhd \circ \leftthreetimes \amalg \circledast \ldotp
\times \div \pm \mp \bmod \oplus \otimes \odot \ominus \oslash \star \ast \bullet \wr \dagger \ddagger \sqcap \sqcup
\frac{a}{b} + {a \over b} + a/b + \tfrac{a}{b} + \dfrac{a}{b} + \genfrac ( ] {2pt}{1}a{a+1} + \cfrac{a}{1 + \cfrac{1}{b}}
\binom{n}{k} + \dbinom{n}{k} + \tbinom{n}{k} + {n \brace k} + {n \choose k} + {n\brack k}
\arcsin \cosec \deg \sec \arccos \cosh \dim \sin \arctan \cot \exp \sinh \arg \coth \hom \tan \ln \log \lg \ker
\operatorname{f}(x) + \operatorname*{argmax}_x + \lim_{x \to 0} \limsup \liminf \injlim \varinjlim \min \max \det \gcd \Pr \inf \sup
\sqrt{x} + \sqrt[3]{x}
= < > : \approx \cong \equiv \sim \simeq \propto \asymp \doteq \le \ge \ll \gg \prec \succ \models \perp \parallel
\not\in \neq \nless \ngtr \nleq \ngeq \nsim \ncong \nmid \nparallel \nsubseteq \subsetneq \varsubsetneq
\coloneqq \eqqcolon \dblcolon \vcentcolon \approxeq \thickapprox \lesssim \gtrsim \trianglelefteq \vdash \Vdash \vDash
\circlearrowleft \leftharpoonup \rArr \hookrightarrow \longmapsto \rightsquigarrow \rightleftharpoons \twoheadrightarrow \nLeftarrow
\xleftarrow{abc} + \xrightarrow[under]{over} + \xRightarrow{abc} + \xmapsto{abc} + \xlongequal{abc} + \xrightleftharpoons{abc}
\bra{\phi} + \ket{\psi} + \braket{\phi|\psi} + \Bra{\phi} + \Ket{\psi}
{\color{blue} F=ma} + \textcolor{blue}{F=ma} + \textcolor{#228B22}{F=ma} + \colorbox{aqua}{$F=ma$} + \fcolorbox{red}{aqua}{$F=ma$}
\mathrm{Ab0} + \mathbf{Ab0} + \mathit{Ab0} + \mathnormal{Ab0} + \mathbb{AB} + \mathcal{AB} + \mathfrak{Ab} + \mathscr{AB} + \mathsf{Ab} + \mathtt{Ab0} + \bm{Ab} + \boldsymbol{x}
\text{Ab0} + \textbf{Ab0} + \textit{Ab0} + \textrm{Ab0} + \textsf{Ab0} + \texttt{Ab0} + \textup{Ab0} + \textmd{Ab0}
{\Huge AB} + {\LARGE AB} + {\large AB} + {\small AB} + {\footnotesize AB} + {\tiny AB}
\displaystyle\sum_{i=1}^n + \textstyle\sum_{i=1}^n + \scriptstyle x + \scriptscriptstyle x
\dots \dotsb \dotsc \dotsi \dotsm \dotso \cdots \ddots \ldots \vdots \infty \angle \measuredangle \triangle \square \blacksquare \Diamond \clubsuit
\% + \# + \& + \_ + \$ + \text{\textdollar \textunderscore \textbar} + \pounds \yen \degree \checkmark \dag \S \P \copyright
\$5 \times 3 = \$15
\text{where $x$ costs \$5}
\newcommand\foo[1]{#1^2} \foo{x} + \def\bar{y} \bar
\mathchoice{a}{b}{c}{d} + \vcenter{x} + \raisebox{0.25em}{$a$} + \rule{1em}{2pt}
\pmod{a} + a \mod b + a \pod b + \surd + \TeX + \KaTeX
f(x) = a_0 + \sum_{n=1}^{\infty} ( a_n \cos\tfrac{n\pi x}{L} + b_n \sin\tfrac{n\pi x}{L} )
`;

/**
 * The formulas from the KaTeX documentation, which cover all kinds of commands and environments.
 */
export const documentedFormulas = formulas.trim().split('\n');
