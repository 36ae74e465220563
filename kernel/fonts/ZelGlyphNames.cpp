// The characters that PostScript fonts know by name.
#include "kernel/fonts/ZelType1Font.h"

#include <charconv>
#include <string_view>
#include <unordered_map>

namespace {
// clang-format off
// Each name with its code, and with a second one for characters that stand in two places.
constexpr std::string_view table =
    "A 41 AE C6 AEacute 1FC AEsmall F7E6 Aacute C1 Aacutesmall F7E1 Abreve 102 Abreveacute 1EAE "
    "Abrevedotbelow 1EB6 Abrevegrave 1EB0 Abrevehookabove 1EB2 Abrevetilde 1EB4 Acircumflex C2 "
    "Acircumflexacute 1EA4 Acircumflexdotbelow 1EAC Acircumflexgrave 1EA6 Acircumflexhookabove 1EA8 "
    "Acircumflexsmall F7E2 Acircumflextilde 1EAA Acute F6C9 Acutesmall F7B4 Adieresis C4 Adieresissmall F7E4 "
    "Adotbelow 1EA0 Agrave C0 Agravesmall F7E0 Ahookabove 1EA2 Alpha 391 Alphatonos 386 Amacron 100 Aogonek 104 "
    "Aring C5 Aringacute 1FA Aringsmall F7E5 Asmall F761 Atilde C3 Atildesmall F7E3 B 42 Beta 392 "
    "Brevesmall F6F4 Bsmall F762 C 43 Cacute 106 Caron F6CA Caronsmall F6F5 Ccaron 10C Ccedilla C7 "
    "Ccedillasmall F7E7 Ccircumflex 108 Cdot 10A Cdotaccent 10A Cedillasmall F7B8 Chi 3A7 Circumflexsmall F6F6 "
    "Csmall F763 D 44 Dcaron 10E Dcroat 110 Delta 394/2206 Dieresis F6CB DieresisAcute F6CC DieresisGrave F6CD "
    "Dieresissmall F7A8 Dotaccentsmall F6F7 Dslash 110 Dsmall F764 E 45 Eacute C9 Eacutesmall F7E9 Ebreve 114 "
    "Ecaron 11A Ecircumflex CA Ecircumflexacute 1EBE Ecircumflexdotbelow 1EC6 Ecircumflexgrave 1EC0 "
    "Ecircumflexhookabove 1EC2 Ecircumflexsmall F7EA Ecircumflextilde 1EC4 Edieresis CB Edieresissmall F7EB "
    "Edot 116 Edotaccent 116 Edotbelow 1EB8 Egrave C8 Egravesmall F7E8 Ehookabove 1EBA Emacron 112 Eng 14A "
    "Eogonek 118 Epsilon 395 Epsilontonos 388 Esmall F765 Eta 397 Etatonos 389 Eth D0 Ethsmall F7F0 Etilde 1EBC "
    "Euro 20AC F 46 Fsmall F766 G 47 Gamma 393 Gbreve 11E Gcaron 1E6 Gcedilla 122 Gcircumflex 11C "
    "Gcommaaccent 122 Gdot 120 Gdotaccent 120 Grave F6CE Gravesmall F760 Gsmall F767 H 48 H18533 25CF "
    "H18543 25AA H18551 25AB H22073 25A1 Hbar 126 Hcircumflex 124 Hsmall F768 Hungarumlaut F6CF "
    "Hungarumlautsmall F6F8 I 49 IJ 132 Iacute CD Iacutesmall F7ED Ibreve 12C Icircumflex CE "
    "Icircumflexsmall F7EE Idieresis CF Idieresissmall F7EF Idot 130 Idotaccent 130 Idotbelow 1ECA Ifraktur 2111 "
    "Igrave CC Igravesmall F7EC Ihookabove 1EC8 Imacron 12A Iogonek 12E Iota 399 Iotadieresis 3AA Iotatonos 38A "
    "Ismall F769 Itilde 128 J 4A Jcircumflex 134 Jsmall F76A K 4B Kappa 39A Kcedilla 136 Kcommaaccent 136 "
    "Ksmall F76B L 4C LL F6BF Lacute 139 Lambda 39B Lcaron 13D Lcedilla 13B Lcommaaccent 13B Ldot 13F "
    "Ldotaccent 13F Lslash 141 Lslashsmall F6F9 Lsmall F76C M 4D Macron F6D0 Macronsmall F7AF Msmall F76D Mu 39C "
    "N 4E Nacute 143 Ncaron 147 Ncedilla 145 Ncommaaccent 145 Nsmall F76E Ntilde D1 Ntildesmall F7F1 Nu 39D O 4F "
    "OE 152 OEsmall F6FA Oacute D3 Oacutesmall F7F3 Obreve 14E Ocircumflex D4 Ocircumflexacute 1ED0 "
    "Ocircumflexdotbelow 1ED8 Ocircumflexgrave 1ED2 Ocircumflexhookabove 1ED4 Ocircumflexsmall F7F4 "
    "Ocircumflextilde 1ED6 Odieresis D6 Odieresissmall F7F6 Odotbelow 1ECC Ogoneksmall F6FB Ograve D2 "
    "Ogravesmall F7F2 Ohm 2126 Ohookabove 1ECE Ohorn 1A0 Ohornacute 1EDA Ohorndotbelow 1EE2 Ohorngrave 1EDC "
    "Ohornhookabove 1EDE Ohorntilde 1EE0 Ohungarumlaut 150 Omacron 14C Omega 3A9/2126 Omegatonos 38F Omicron 39F "
    "Omicrontonos 38C Oslash D8 Oslashacute 1FE Oslashsmall F7F8 Osmall F76F Ostrokeacute 1FE Otilde D5 "
    "Otildesmall F7F5 P 50 Phi 3A6 Pi 3A0/220F Psi 3A8 Psmall F770 Q 51 Qsmall F771 R 52 Racute 154 Rcaron 158 "
    "Rcedilla 156 Rcommaaccent 156 Rfraktur 211C Rho 3A1 Ringsmall F6FC Rsmall F772 S 53 SF010000 250C "
    "SF020000 2514 SF030000 2510 SF040000 2518 SF050000 253C SF060000 252C SF070000 2534 SF080000 251C "
    "SF090000 2524 SF100000 2500 SF110000 2502 SF190000 2561 SF200000 2562 SF210000 2556 SF220000 2555 "
    "SF230000 2563 SF240000 2551 SF250000 2557 SF260000 255D SF270000 255C SF280000 255B SF360000 255E "
    "SF370000 255F SF380000 255A SF390000 2554 SF400000 2569 SF410000 2566 SF420000 2560 SF430000 2550 "
    "SF440000 256C SF450000 2567 SF460000 2568 SF470000 2564 SF480000 2565 SF490000 2559 SF500000 2558 "
    "SF510000 2552 SF520000 2553 SF530000 256B SF540000 256A Sacute 15A Scaron 160 Scaronsmall F6FD Scedilla 15E "
    "Scircumflex 15C Scommaaccent 218 Sigma 3A3/2211 Ssmall F773 T 54 Tau 3A4 Tbar 166 Tcaron 164 Tcedilla 162 "
    "Tcommaaccent 162 Theta 398 Thorn DE Thornsmall F7FE Tildesmall F6FE Tsmall F774 U 55 Uacute DA "
    "Uacutesmall F7FA Ubreve 16C Ucircumflex DB Ucircumflexsmall F7FB Udieresis DC Udieresissmall F7FC "
    "Udotbelow 1EE4 Ugrave D9 Ugravesmall F7F9 Uhookabove 1EE6 Uhorn 1AF Uhornacute 1EE8 Uhorndotbelow 1EF0 "
    "Uhorngrave 1EEA Uhornhookabove 1EEC Uhorntilde 1EEE Uhungarumlaut 170 Umacron 16A Uogonek 172 Upsilon 3A5 "
    "Upsilon1 3D2 Upsilondieresis 3AB Upsilontonos 38E Uring 16E Usmall F775 Utilde 168 V 56 Vsmall F776 W 57 "
    "Wacute 1E82 Wcircumflex 174 Wdieresis 1E84 Wgrave 1E80 Wsmall F777 X 58 Xi 39E Xsmall F778 Y 59 Yacute DD "
    "Yacutesmall F7FD Ycircumflex 176 Ydieresis 178 Ydieresissmall F7FF Ydotbelow 1EF4 Ygrave 1EF2 "
    "Yhookabove 1EF6 Ysmall F779 Ytilde 1EF8 Z 5A Zacute 179 Zcaron 17D Zcaronsmall F6FF Zdot 17B Zdotaccent 17B "
    "Zeta 396 Zsmall F77A a 61 aacute E1 abreve 103 abreveacute 1EAF abrevedotbelow 1EB7 abrevegrave 1EB1 "
    "abrevehookabove 1EB3 abrevetilde 1EB5 acircumflex E2 acircumflexacute 1EA5 acircumflexdotbelow 1EAD "
    "acircumflexgrave 1EA7 acircumflexhookabove 1EA9 acircumflextilde 1EAB acute B4 acutecomb 301 adieresis E4 "
    "adotbelow 1EA1 ae E6 aeacute 1FD afii00208 2015 afii08941 20A4 afii10017 410 afii10018 411 afii10019 412 "
    "afii10020 413 afii10021 414 afii10022 415 afii10023 401 afii10024 416 afii10025 417 afii10026 418 "
    "afii10027 419 afii10028 41A afii10029 41B afii10030 41C afii10031 41D afii10032 41E afii10033 41F "
    "afii10034 420 afii10035 421 afii10036 422 afii10037 423 afii10038 424 afii10039 425 afii10040 426 "
    "afii10041 427 afii10042 428 afii10043 429 afii10044 42A afii10045 42B afii10046 42C afii10047 42D "
    "afii10048 42E afii10049 42F afii10050 490 afii10051 402 afii10052 403 afii10053 404 afii10054 405 "
    "afii10055 406 afii10056 407 afii10057 408 afii10058 409 afii10059 40A afii10060 40B afii10061 40C "
    "afii10062 40E afii10063 F6C4 afii10064 F6C5 afii10065 430 afii10066 431 afii10067 432 afii10068 433 "
    "afii10069 434 afii10070 435 afii10071 451 afii10072 436 afii10073 437 afii10074 438 afii10075 439 "
    "afii10076 43A afii10077 43B afii10078 43C afii10079 43D afii10080 43E afii10081 43F afii10082 440 "
    "afii10083 441 afii10084 442 afii10085 443 afii10086 444 afii10087 445 afii10088 446 afii10089 447 "
    "afii10090 448 afii10091 449 afii10092 44A afii10093 44B afii10094 44C afii10095 44D afii10096 44E "
    "afii10097 44F afii10098 491 afii10099 452 afii10100 453 afii10101 454 afii10102 455 afii10103 456 "
    "afii10104 457 afii10105 458 afii10106 459 afii10107 45A afii10108 45B afii10109 45C afii10110 45E "
    "afii10145 40F afii10146 462 afii10147 472 afii10148 474 afii10192 F6C6 afii10193 45F afii10194 463 "
    "afii10195 473 afii10196 475 afii10831 F6C7 afii10832 F6C8 afii10846 4D9 afii299 200E afii300 200F "
    "afii301 200D afii57381 66A afii57388 60C afii57392 660 afii57393 661 afii57394 662 afii57395 663 "
    "afii57396 664 afii57397 665 afii57398 666 afii57399 667 afii57400 668 afii57401 669 afii57403 61B "
    "afii57407 61F afii57409 621 afii57410 622 afii57411 623 afii57412 624 afii57413 625 afii57414 626 "
    "afii57415 627 afii57416 628 afii57417 629 afii57418 62A afii57419 62B afii57420 62C afii57421 62D "
    "afii57422 62E afii57423 62F afii57424 630 afii57425 631 afii57426 632 afii57427 633 afii57428 634 "
    "afii57429 635 afii57430 636 afii57431 637 afii57432 638 afii57433 639 afii57434 63A afii57440 640 "
    "afii57441 641 afii57442 642 afii57443 643 afii57444 644 afii57445 645 afii57446 646 afii57448 648 "
    "afii57449 649 afii57450 64A afii57451 64B afii57452 64C afii57453 64D afii57454 64E afii57455 64F "
    "afii57456 650 afii57457 651 afii57458 652 afii57470 647 afii57505 6A4 afii57506 67E afii57507 686 "
    "afii57508 698 afii57509 6AF afii57511 679 afii57512 688 afii57513 691 afii57514 6BA afii57519 6D2 "
    "afii57534 6D5 afii57636 20AA afii57645 5BE afii57658 5C3 afii57664 5D0 afii57665 5D1 afii57666 5D2 "
    "afii57667 5D3 afii57668 5D4 afii57669 5D5 afii57670 5D6 afii57671 5D7 afii57672 5D8 afii57673 5D9 "
    "afii57674 5DA afii57675 5DB afii57676 5DC afii57677 5DD afii57678 5DE afii57679 5DF afii57680 5E0 "
    "afii57681 5E1 afii57682 5E2 afii57683 5E3 afii57684 5E4 afii57685 5E5 afii57686 5E6 afii57687 5E7 "
    "afii57688 5E8 afii57689 5E9 afii57690 5EA afii57694 FB2A afii57695 FB2B afii57700 FB4B afii57705 FB1F "
    "afii57716 5F0 afii57717 5F1 afii57718 5F2 afii57723 FB35 afii57793 5B4 afii57794 5B5 afii57795 5B6 "
    "afii57796 5BB afii57797 5B8 afii57798 5B7 afii57799 5B0 afii57800 5B2 afii57801 5B1 afii57802 5B3 "
    "afii57803 5C2 afii57804 5C1 afii57806 5B9 afii57807 5BC afii57839 5BD afii57841 5BF afii57842 5C0 "
    "afii57929 2BC afii61248 2105 afii61289 2113 afii61352 2116 afii61573 202C afii61574 202D afii61575 202E "
    "afii61664 200C afii63167 66D afii64937 2BD agrave E0 ahookabove 1EA3 aleph 2135 alpha 3B1 alphatonos 3AC "
    "amacron 101 ampersand 26 ampersandsmall F726 angle 2220 angleleft 2329 angleright 232A anoteleia 387 "
    "aogonek 105 apple F8FF approxequal 2248 aring E5 aringacute 1FB arrowboth 2194 arrowdblboth 21D4 "
    "arrowdbldown 21D3 arrowdblleft 21D0 arrowdblright 21D2 arrowdblup 21D1 arrowdown 2193 arrowhorizex F8E7 "
    "arrowleft 2190 arrowright 2192 arrowup 2191 arrowupdn 2195 arrowupdnbse 21A8 arrowvertex F8E6 "
    "asciicircum 5E asciitilde 7E asterisk 2A asteriskmath 2217 asuperior F6E9 at 40 atilde E3 b 62 backslash 5C "
    "bar 7C beta 3B2 block 2588 braceex F8F4 braceleft 7B braceleftbt F8F3 braceleftmid F8F2 bracelefttp F8F1 "
    "braceright 7D bracerightbt F8FE bracerightmid F8FD bracerighttp F8FC bracketleft 5B bracketleftbt F8F0 "
    "bracketleftex F8EF bracketlefttp F8EE bracketright 5D bracketrightbt F8FB bracketrightex F8FA "
    "bracketrighttp F8F9 breve 2D8 brokenbar A6 bsuperior F6EA bullet 2022 c 63 cacute 107 careof 2105 caron 2C7 "
    "carriagereturn 21B5 ccaron 10D ccedilla E7 ccircumflex 109 cdot 10B cdotaccent 10B cedilla B8 cent A2 "
    "centinferior F6DF centoldstyle F7A2 centsuperior F6E0 chi 3C7 circle 25CB circlemultiply 2297 "
    "circleplus 2295 circumflex 2C6 club 2663 colon 3A colonmonetary 20A1 comma 2C commaaccent F6C3 "
    "commainferior F6E1 commasuperior F6E2 congruent 2245 copyright A9 copyrightsans F8E9 copyrightserif F6D9 "
    "currency A4 cyrBreve F6D1 cyrFlex F6D2 cyrbreve F6D4 cyrflex F6D5 d 64 dagger 2020 daggerdbl 2021 "
    "dblGrave F6D3 dblgrave F6D6 dbllowline 2017 dcaron 10F dcroat 111 degree B0 delta 3B4 dialytikatonos 385 "
    "diamond 2666 dieresis A8 dieresisacute F6D7 dieresisgrave F6D8 dieresistonos 385 divide F7 dkshade 2593 "
    "dmacron 111 dnblock 2584 dollar 24 dollarinferior F6E3 dollaroldstyle F724 dollarsuperior F6E4 dong 20AB "
    "dotaccent 2D9 dotbelowcomb 323 dotlessi 131 dotlessj F6BE/237 dotmath 22C5 dsuperior F6EB e 65 eacute E9 "
    "ebreve 115 ecaron 11B ecircumflex EA ecircumflexacute 1EBF ecircumflexdotbelow 1EC7 ecircumflexgrave 1EC1 "
    "ecircumflexhookabove 1EC3 ecircumflextilde 1EC5 edieresis EB edot 117 edotaccent 117 edotbelow 1EB9 "
    "egrave E8 ehookabove 1EBB eight 38 eightinferior 2088 eightoldstyle F738 eightsuperior 2078 element 2208 "
    "ellipsis 2026 emacron 113 emdash 2014 emptyset 2205 endash 2013 eng 14B eogonek 119 epsilon 3B5 "
    "epsilontonos 3AD equal 3D equivalence 2261 estimated 212E esuperior F6EC eta 3B7 etatonos 3AE eth F0 "
    "etilde 1EBD exclam 21 exclamdbl 203C exclamdown A1 exclamdownsmall F7A1 exclamsmall F721 existential 2203 "
    "f 66 female 2640 ff FB00 ffi FB03 ffl FB04 fi FB01 figuredash 2012 filledbox 25A0 filledrect 25AC five 35 "
    "fiveeighths 215D fiveinferior 2085 fiveoldstyle F735 fivesuperior 2075 fl FB02 florin 192 four 34 "
    "fourinferior 2084 fouroldstyle F734 foursuperior 2074 fraction 2044 franc 20A3 g 67 gamma 3B3 gbreve 11F "
    "gcaron 1E7 gcedilla 123 gcircumflex 11D gcommaaccent 123 gdot 121 gdotaccent 121 germandbls DF "
    "gradient 2207 grave 60 gravecomb 300 greater 3E greaterequal 2265 guillemotleft AB guillemotright BB "
    "guilsinglleft 2039 guilsinglright 203A h 68 hbar 127 hcircumflex 125 heart 2665 hookabovecomb 309 "
    "horizontalbar 2015 house 2302 hungarumlaut 2DD hyphen 2D/AD hypheninferior F6E5 hyphensuperior F6E6 i 69 "
    "iacute ED ibreve 12D icircumflex EE idieresis EF idotbelow 1ECB igrave EC ihookabove 1EC9 ij 133 ilde 2DC "
    "imacron 12B increment 2206 infinity 221E integral 222B integralbt 2321 integralex F8F5 integraltp 2320 "
    "intersection 2229 invbullet 25D8 invcircle 25D9 invsmileface 263B iogonek 12F iota 3B9 iotadieresis 3CA "
    "iotadieresistonos 390 iotatonos 3AF isuperior F6ED itilde 129 j 6A jcircumflex 135 k 6B kappa 3BA "
    "kcedilla 137 kcommaaccent 137 kgreenlandic 138 l 6C lacute 13A lambda 3BB lcaron 13E lcedilla 13C "
    "lcommaaccent 13C ldot 140 ldotaccent 140 less 3C lessequal 2264 lfblock 258C lira 20A4 ll F6C0 "
    "logicaland 2227 logicalnot AC logicalor 2228 longs 17F lozenge 25CA lslash 142 lsuperior F6EE ltshade 2591 "
    "m 6D macron AF/2C9 male 2642 middot B7 minus 2212 minute 2032 msuperior F6EF mu B5/3BC mu1 B5 multiply D7 "
    "musicalnote 266A musicalnotedbl 266B n 6E nacute 144 napostrophe 149 ncaron 148 ncedilla 146 "
    "ncommaaccent 146 nine 39 nineinferior 2089 nineoldstyle F739 ninesuperior 2079 notelement 2209 "
    "notequal 2260 notsubset 2284 nsuperior 207F ntilde F1 nu 3BD numbersign 23 numero 2116 o 6F oacute F3 "
    "obreve 14F ocircumflex F4 ocircumflexacute 1ED1 ocircumflexdotbelow 1ED9 ocircumflexgrave 1ED3 "
    "ocircumflexhookabove 1ED5 ocircumflextilde 1ED7 odieresis F6 odotbelow 1ECD oe 153 ogonek 2DB ograve F2 "
    "ohookabove 1ECF ohorn 1A1 ohornacute 1EDB ohorndotbelow 1EE3 ohorngrave 1EDD ohornhookabove 1EDF "
    "ohorntilde 1EE1 ohungarumlaut 151 omacron 14D omega 3C9 omega1 3D6 omegatonos 3CE omicron 3BF "
    "omicrontonos 3CC one 31 onedotenleader 2024 oneeighth 215B onefitted F6DC onehalf BD oneinferior 2081 "
    "oneoldstyle F731 onequarter BC onesuperior B9 onethird 2153 openbullet 25E6 ordfeminine AA ordmasculine BA "
    "orthogonal 221F oslash F8 oslashacute 1FF ostrokeacute 1FF osuperior F6F0 otilde F5 overscore AF p 70 "
    "paragraph B6 parenleft 28 parenleftbt F8ED parenleftex F8EC parenleftinferior 208D parenleftsuperior 207D "
    "parenlefttp F8EB parenright 29 parenrightbt F8F8 parenrightex F8F7 parenrightinferior 208E "
    "parenrightsuperior 207E parenrighttp F8F6 partialdiff 2202 percent 25 period 2E periodcentered B7/2219 "
    "periodinferior F6E7 periodsuperior F6E8 perpendicular 22A5 perthousand 2030 peseta 20A7 phi 3C6 phi1 3D5 "
    "pi 3C0 plus 2B plusminus B1 prescription 211E product 220F propersubset 2282 propersuperset 2283 "
    "proportional 221D psi 3C8 q 71 question 3F questiondown BF questiondownsmall F7BF questionsmall F73F "
    "quotedbl 22 quotedblbase 201E quotedblleft 201C quotedblright 201D quoteleft 2018 quotereversed 201B "
    "quoteright 2019 quoterightn 149 quotesinglbase 201A quotesingle 27 r 72 racute 155 radical 221A "
    "radicalex F8E5 rcaron 159 rcedilla 157 rcommaaccent 157 reflexsubset 2286 reflexsuperset 2287 registered AE "
    "registersans F8E8 registerserif F6DA revlogicalnot 2310 rho 3C1 ring 2DA rsuperior F6F1 rtblock 2590 "
    "rupiah F6DD s 73 sacute 15B scaron 161 scedilla 15F scircumflex 15D scommaaccent 219 second 2033 section A7 "
    "semicolon 3B seven 37 seveneighths 215E seveninferior 2087 sevenoldstyle F737 sevensuperior 2077 "
    "sfthyphen AD shade 2592 sigma 3C3 sigma1 3C2 similar 223C six 36 sixinferior 2086 sixoldstyle F736 "
    "sixsuperior 2076 slash 2F slong 17F smileface 263A space 20/A0 spade 2660 ssuperior F6F2 sterling A3 "
    "suchthat 220B summation 2211 sun 263C t 74 tau 3C4 tbar 167 tcaron 165 tcedilla 163 tcommaaccent 163 "
    "therefore 2234 theta 3B8 theta1 3D1 thorn FE three 33 threeeighths 215C threeinferior 2083 "
    "threeoldstyle F733 threequarters BE threequartersemdash F6DE threesuperior B3 tilde 2DC tildecomb 303 "
    "tonos 384 trademark 2122 trademarksans F8EA trademarkserif F6DB triagdn 25BC triaglf 25C4 triagrt 25BA "
    "triagup 25B2 tsuperior F6F3 two 32 twodotenleader 2025 twodotleader 2025 twoinferior 2082 twooldstyle F732 "
    "twosuperior B2 twothirds 2154 u 75 uacute FA ubreve 16D ucircumflex FB udieresis FC udotbelow 1EE5 "
    "ugrave F9 uhookabove 1EE7 uhorn 1B0 uhornacute 1EE9 uhorndotbelow 1EF1 uhorngrave 1EEB uhornhookabove 1EED "
    "uhorntilde 1EEF uhungarumlaut 171 umacron 16B underscore 5F underscoredbl 2017 union 222A universal 2200 "
    "uogonek 173 upblock 2580 upsilon 3C5 upsilondieresis 3CB upsilondieresistonos 3B0 upsilontonos 3CD "
    "uring 16F utilde 169 v 76 w 77 wacute 1E83 wcircumflex 175 wdieresis 1E85 weierstrass 2118 wgrave 1E81 x 78 "
    "xi 3BE y 79 yacute FD ycircumflex 177 ydieresis FF ydotbelow 1EF5 yen A5 ygrave 1EF3 yhookabove 1EF7 "
    "ytilde 1EF9 z 7A zacute 17A zcaron 17E zdot 17C zdotaccent 17C zero 30 zeroinferior 2080 zerooldstyle F730 "
    "zerosuperior 2070 zeta 3B6 ";
// clang-format on

struct Codes {
    unsigned short first = 0, second = 0;
};

Codes ReadCodes(const char* at, const char* end)
{
    Codes codes;
    const char* const next = std::from_chars(at, end, codes.first, 16).ptr;
    if (next != end && *next == '/') std::from_chars(next + 1, end, codes.second, 16);
    return codes;
}

std::unordered_map<std::string_view, Codes> ReadTable()
{
    std::unordered_map<std::string_view, Codes> names;
    for (size_t at = 0; at < table.size();) {
        const size_t middle = table.find(' ', at), end = table.find(' ', middle + 1);
        names.emplace(table.substr(at, middle - at), ReadCodes(&table[middle + 1], &table[end]));
        at = end + 1;
    }
    return names;
}
}

void ZelType1Font::sDetermineUnicodeCode(const char* name, unsigned short& code, unsigned short& second)
{
    static const auto& names = *new auto(ReadTable());
    const std::string_view text(name);
    code = second = 0;
    if (text == ".notdef") {
        code = '_';
    } else if (const auto found = names.find(text); found != names.end()) {
        code = found->second.first;
        second = found->second.second;
    } else if (text.substr(0, 3) == "uni") {
        uint32_t value = 0;
        std::from_chars(name + 3, name + text.size(), value, 16);
        code = static_cast<unsigned short>(value);
    }
}
